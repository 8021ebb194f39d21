/** Where the video lies in the frame. */
export function FramePanel() {
  return <div />;
}
