/**
 * Buttons that do the same to different things, such as those that remove a tag, share a `name`. A counter in a button's
 * text changes with each press.
 */
const nameOf = (button: HTMLButtonElement) =>
  button.name || (button.textContent || button.ariaLabel || '').replaceAll(/\d+/g, '');

/**
 * Ignores the second click of a double click when the first one has put another button in its place, such as 「그만 보내기」
 * for 「지금 올리기」, or the one that confirms a deletion. Buttons without a text, such as play and pause, are pressed in
 * quick succession on purpose.
 */
export function ignoreStrayClicks(): void {
  let pressed: string | undefined;
  const onClick = (event: MouseEvent) => {
    const button = event.composedPath().find((element) => element instanceof HTMLButtonElement);
    const name = button && nameOf(button);
    const isStray = event.detail > 1 && pressed !== undefined && button?.textContent && name !== pressed;
    pressed = name;
    if (!isStray) return;
    event.preventDefault();
    event.stopPropagation();
  };
  window.addEventListener('click', onClick, true);
}
