/** Shorter waits for a picture need no sign. */
const LATE_MS = 300;

/** Tells when the stage waits for a picture for so long that the user should know. */
export function createLateSign(onChange: (isLate: boolean) => void) {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isShown = false;
  const show = (isLate: boolean) => {
    isShown = isLate;
    onChange(isLate);
  };
  const end = () => {
    clearTimeout(timer);
    timer = undefined;
  };
  return {
    set(isWaiting: boolean): void {
      if (isWaiting) {
        timer ??= setTimeout(show, LATE_MS, true);
        return;
      }
      end();
      if (isShown) show(false);
    },
    end,
  };
}
