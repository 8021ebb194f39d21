import { useEditor } from '#ui/editor/project/editor-store.ts';
import { useStore } from '#ui/kit/state/store.ts';
import { middleEllipsis } from '../view/ko-view.ts';
import styles from './chrome.module.css';
import { COVERED, type Covered } from './chrome-layouts.ts';
import { guidePrefs } from './guide-prefs.ts';
import { CHROME_TEXTS } from './ko-chrome.ts';
import { PlatformChrome } from './platform-chrome.tsx';

const WIDTH = 100;
const HEIGHT = 178;
const SAFE_MARGIN = 0.05;
const THIRDS = [1, 2]
  .map((third) => `M0 ${(third * HEIGHT) / 3}H${WIDTH}M${(third * WIDTH) / 3} 0V${HEIGHT}`)
  .join('');

/** Whether the clip has the upright format, the only one that platforms show on the whole screen. */
export const useIsShort = () => useEditor(({ clip }) => (clip?.design.aspect ?? '9:16') === '9:16');

function StageGuides({ covered, grid }: { covered: Covered | null; grid: boolean }) {
  return (
    <svg
      className={styles.sheet}
      viewBox={`0 0 ${WIDTH} ${HEIGHT}`}
      preserveAspectRatio="none"
      aria-hidden="true"
    >
      {covered && (
        <g className={styles.veils}>
          <rect width={WIDTH} height={covered.top * HEIGHT} />
          <rect y={(1 - covered.bottom) * HEIGHT} width={WIDTH} height={covered.bottom * HEIGHT} />
          <rect
            x={(1 - covered.right) * WIDTH}
            y={covered.top * HEIGHT}
            width={covered.right * WIDTH}
            height={(1 - covered.top - covered.bottom) * HEIGHT}
          />
        </g>
      )}
      {grid && (
        <g className={styles.lines}>
          <rect
            x={SAFE_MARGIN * WIDTH}
            y={SAFE_MARGIN * HEIGHT}
            width={(1 - 2 * SAFE_MARGIN) * WIDTH}
            height={(1 - 2 * SAFE_MARGIN) * HEIGHT}
          />
          <path d={THIRDS} />
        </g>
      )}
    </svg>
  );
}

/** The platform's buttons are drawn above the shaded areas that they cover. */
export function GuidesOverlay() {
  const { deadzone, grid, platform } = useStore(guidePrefs, (prefs) => prefs);
  const isShort = useIsShort();
  const channel = useEditor(({ clip }) => clip?.design.brand?.name) || CHROME_TEXTS.channel;
  const caption = useEditor(({ clip }) => clip?.title ?? '');
  const covered = deadzone && isShort ? COVERED[platform] : null;
  return (
    <>
      {(covered || grid) && <StageGuides covered={covered} grid={grid} />}
      {isShort && platform !== 'none' && (
        <PlatformChrome platform={platform} channel={middleEllipsis(channel)} caption={caption} />
      )}
    </>
  );
}
