/** What is said in the clip; the text is where one cuts. */
export function ScriptPanel() {
  return <div />;
}
