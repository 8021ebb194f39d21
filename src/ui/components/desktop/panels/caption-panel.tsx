/** How the captions look. */
export function CaptionPanel() {
  return <div />;
}
