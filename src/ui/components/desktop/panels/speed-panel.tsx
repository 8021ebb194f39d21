/** How fast the clip and its cuts play. */
export function SpeedPanel() {
  return <div />;
}
