/** The data for drawing a scene, and functions that read its texts. */
import type { Size } from '#shared/render/render-types.ts';
import type {
  Palette,
  StageAspect,
  StageAssets,
  StageScene,
  StageText,
  TextRole,
  ThemeTokens,
} from '../plan/stage-plan.ts';
import { aspectOf, boardOf, r3 } from './board.ts';
import { type TextBlock, type TextLook, textBlock } from './text-block.ts';

/** Width and height are those of the board. */
export interface SceneContext extends Size {
  scene: StageScene;
  theme: ThemeTokens;
  palette: Palette;
  aspect: StageAspect;
  seed: number;
  assets: StageAssets;
  /** Prefix for the keys of all nodes in the scene. */
  key: string;
  /** Time at which the scene has completely left the board. */
  until: number;
}

export function ctxOf(given: Pick<SceneContext, 'scene' | 'theme'> & Partial<SceneContext>): SceneContext {
  const { scene, theme } = given;
  const aspect = aspectOf(given.aspect);
  return {
    palette: theme.palettes?.[0] as Palette,
    seed: 0,
    assets: {},
    key: `s${scene.index}`,
    until: scene.start + scene.seconds,
    ...boardOf(aspect),
    ...given,
    aspect,
  };
}

export const isWide = ({ aspect }: { aspect: StageAspect }) => aspect === '16:9';

export const isWritten = (each: StageText) => typeof each?.text === 'string' && each.text.trim() !== '';

export function textsOf(scene: StageScene, role: TextRole): StageText[] {
  return (scene.texts ?? []).filter((each) => isWritten(each) && each.role === role);
}

export function anchorOf(theme: ThemeTokens, aspect: StageAspect, name: 'title' | 'card', fallback: number) {
  const share = theme.anchors?.[aspect]?.[name];
  return typeof share === 'number' && share > 0 && share < 1 ? share : fallback;
}

export const enterSecondsOf = (scene: StageScene) => Number(scene.enterSeconds) || 0;

/**
 * Returns when a scene's texts begin to appear. Returns null for the film's first frame, which becomes its thumbnail.
 * Over photos, texts wait until the previous ones have gone. On bare paper they appear early, so that no frame is
 * empty.
 */
export function enterAt(scene: StageScene, offset = 0): number | null {
  if (scene.start <= 0 && offset === 0) return null;
  const share = scene.media.length > 0 ? 0.35 : 0.1;
  return r3(scene.start + Math.max(0.12, enterSecondsOf(scene) * share) + offset);
}

export interface SceneTextLook extends TextLook {
  /** Draws the text in another role than its own. */
  role?: TextRole;
  /** True when the text may appear line by line if the plan says so. */
  mayEnterByLines?: boolean;
}

/** Returns the scene's first text of a role as the block `<key>-<name>`, or null when it has none. */
export function sceneText(
  ctx: SceneContext,
  role: TextRole,
  name: string,
  look: SceneTextLook,
): TextBlock | null {
  const [first] = textsOf(ctx.scene, role);
  if (!first) return null;
  const unit = look.mayEnterByLines && first.unit === 'line' ? 'line' : 'word';
  const key = `${ctx.key}-${name}`;
  return textBlock({ key, text: first.text, textKey: first.key, theme: ctx.theme, role, unit, ...look });
}

/** Returns the height of a block with the gap below it. A missing block has no gap. */
export const advance = (block: TextBlock | null, gap: number) => (block ? block.height + gap : 0);
