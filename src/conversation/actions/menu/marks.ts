export const quickMarks: readonly string[] = '👍 ❤️ 😂 😮 😢 🙏 ✅ ❌'.split(' ');

export const allMarks: readonly string[] = [
  ...quickMarks,
  ...'🔥 🎉 👏 😍 🤔 😎 🤝 💪 👌 🙌 😅 😁 😊 😉 😴 🤯 😡 😱 🥳 🤗'.split(' '),
  ...'💯 ⚡ ⭐ 💡 📌 ⏰ 📞 🚗 ⚠️ 🆗 🔴 🟢 ✍️ 👋 🫡 🤞 🙈 🥺 😇 🤙'.split(' '),
];
