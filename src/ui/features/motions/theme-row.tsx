import { MOTION_THEME_IDS, MOTION_THEMES, normalizeMotionTheme } from '#motion/catalogue.ts';
import { LookRow } from '#ui/editor/looks/look-row.tsx';
import { Swatches } from '#ui/kit/colours/colour.tsx';
import { SETTINGS_TEXTS } from './ko-motions.ts';

export function ThemeRow({ value, onPick }: { value?: string; onPick: (theme: string) => void }) {
  return (
    <LookRow label={SETTINGS_TEXTS.theme}>
      <Swatches
        onlyListed
        value={normalizeMotionTheme(value)}
        colors={MOTION_THEME_IDS}
        faceOf={(theme) => MOTION_THEMES[normalizeMotionTheme(theme)].bg}
        onPick={onPick}
      />
    </LookRow>
  );
}
