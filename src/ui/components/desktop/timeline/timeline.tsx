/** The cuts of the open clip, with the tools that cut them. */
export function Timeline() {
  return <div />;
}
