/** The picture of the open clip as the file will show it, with the clock and the play button under it. */
export function Stage() {
  return <div />;
}
