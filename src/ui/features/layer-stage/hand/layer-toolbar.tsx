import {
  AlignCenterHorizontal,
  AlignCenterVertical,
  BringToFront,
  CopyPlus,
  Expand,
  FlipVertical2,
  House,
  type LucideIcon,
  MoveHorizontal,
  Scan,
  SendToBack,
} from 'lucide-react';
import type { Layer } from '#shared/project/project-types.ts';
import { LAYER_ACTION_NAMES, LAYER_BLOCK_TEXTS } from '#ui/editor/layers/ko-layers.ts';
import {
  type BoxFacts,
  type LayerActionId,
  layerActions,
  planSpread,
} from '#ui/editor/layers/layer-actions.ts';
import { spreadLayer } from '#ui/editor/layers/spread-layer.ts';
import { editor, useClip, useEditor } from '#ui/editor/project/editor-store.ts';
import { ElementToolbar } from '#ui/features/stage/texts/floating-toolbar.tsx';

const ICONS: Record<LayerActionId, LucideIcon> = {
  front: BringToFront,
  back: SendToBack,
  centerX: AlignCenterVertical,
  centerY: AlignCenterHorizontal,
  fit: Scan,
  fill: Expand,
  flip: FlipVertical2,
  home: House,
  whole: MoveHorizontal,
  allClips: CopyPlus,
};

const SWITCHES: readonly LayerActionId[] = ['fill', 'flip', 'whole'];

export function LayerToolbar({ layer, facts }: { layer: Layer; facts: BoxFacts }) {
  const clip = useClip();
  const clips = useEditor((state) => state.project.clips);
  const locked = useEditor((state) => state.layersLocked);
  const spread = planSpread(clips, clip, layer);
  const views = layerActions({ ...facts, clip, layer, locked, spread, clipCount: clips.length }).map(
    ({ id, group, block, on }) => {
      const Icon = ICONS[id];
      return {
        id,
        group,
        name: LAYER_ACTION_NAMES[id],
        icon: <Icon size={15} />,
        block: block && LAYER_BLOCK_TEXTS[block],
        on: SWITCHES.includes(id) ? on : undefined,
      };
    },
  );
  return (
    <ElementToolbar
      views={views}
      onTool={(id) => spreadLayer(id as LayerActionId, facts)}
      locked={locked}
      onLock={() => editor.lock({ layersLocked: !locked })}
    />
  );
}
