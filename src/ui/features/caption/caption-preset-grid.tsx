import type { CaptionPreset, CaptionPresetId } from '#ui/editor/looks/caption-presets.ts';
import { CAPTION_LOOK_TEXTS, CAPTION_PRESET_NAMES } from '#ui/editor/looks/ko-looks.ts';
import { LookGrid } from '#ui/editor/looks/look-grid.tsx';
import { LookLoop } from '#ui/editor/looks/look-loop.tsx';

const SHOWN_PRESETS = 9;
/** At this time all entrance animations have ended and the last word is highlighted. */
const SETTLED_SECONDS = 1.2;

interface CaptionPresetGridProps {
  presets: readonly CaptionPreset[];
  activeId: CaptionPresetId | null;
  onPick: (preset: CaptionPreset) => void;
}

export function CaptionPresetGrid({ presets, activeId, onPick }: CaptionPresetGridProps) {
  return (
    <LookGrid
      label={CAPTION_LOOK_TEXTS.looks}
      cards={presets.map(({ id }, place) => ({
        id,
        name: CAPTION_PRESET_NAMES[id],
        helpSpot: place === 0 ? 'caption-card' : undefined,
      }))}
      activeId={activeId}
      first={SHOWN_PRESETS}
      aspect={16 / 9}
      picture={(id) => <LookLoop src={`./looks/captions/${id}.webm#t=${SETTLED_SECONDS}`} />}
      onPick={(id) => onPick(presets.find((preset) => preset.id === id)!)}
    />
  );
}
