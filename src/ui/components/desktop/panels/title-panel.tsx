/** The title's lines and how they look. */
export function TitlePanel() {
  return <div />;
}
