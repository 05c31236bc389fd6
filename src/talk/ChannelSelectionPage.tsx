export function ChannelSelectionPage() {
  return null;
}
