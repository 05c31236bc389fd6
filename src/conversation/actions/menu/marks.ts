/** The reactions that the menu of a message offers at first. */
export const quickMarks: readonly string[] = '👍 ❤️ 😂 😮 😢 🙏 ✅ ❌'.split(' ');

export const allMarks: readonly string[] = [
  ...quickMarks,
  ...'🔥 🎉 👏 😍 🤔 😎 🤝 💪 👌 🙌 😅 😁 😊 😉 😴 🤯 😡 😱 🥳 🤗'.split(' '),
  ...'💯 ⚡ ⭐ 💡 📌 ⏰ 📞 🚗 ⚠️ 🆗 🔴 🟢 ✍️ 👋 🫡 🤞 🙈 🥺 😇 🤙'.split(' '),
];
