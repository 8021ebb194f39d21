/**
 * Shows a built stage in a page. It has no clock of its own: each picture depends only on the given time. Only visible
 * top-level nodes and the next scene have elements, so a film with sixty photos needs no more memory than one with ten.
 */
import { allNodes, type BuiltStage, type NodeSpec } from '../stage-nodes.ts';
import { showPicture, showValues, styleElement } from './elements.ts';
import { type FontSource, loadFonts } from './font-faces.ts';
import { createLiveClip, type LiveClip } from './live-clip.ts';
import { createMoments, type Moment, pictureAt } from './moments.ts';

export interface MountOptions {
  /**
   * In a bake, a picture that can't be loaded makes the seek reject with "picture:" and its file. A preview continues
   * without it.
   */
  mode: 'bake' | 'preview';
  fontSource: FontSource;
  /** Time that is shown first. */
  at?: number;
  /** Returns the video that plays instead of a clip's picture. */
  clipOf?: (node: NodeSpec) => LiveClip | null;
}

export type MountedStage = Awaited<ReturnType<typeof mountStage>>;

/** A node and its element. */
interface Mounted {
  node: NodeSpec;
  element: HTMLElement;
  clip: ReturnType<typeof createLiveClip> | null;
}

function createBoard({ board }: BuiltStage): HTMLElement {
  const element = document.createElement('div');
  element.style.cssText = `all: initial; position: absolute; left: 0; top: 0; width: ${board.width}px;
    height: ${board.height}px; transform-origin: 0 0; overflow: hidden; isolation: isolate; pointer-events: none;
    user-select: none; cursor: inherit; -webkit-font-smoothing: antialiased; opacity: 0`;
  return element;
}

/** Scales the board to fill `container`, which must be positioned. */
export async function mountStage(container: HTMLElement, built: BuiltStage, options: MountOptions) {
  await loadFonts(allNodes(built.nodes), options.fontSource);
  const moments = createMoments(built);
  const board = createBoard(built);
  /** For each top-level node, all nodes of its tree with the top first. */
  const trees = new Map<NodeSpec, Mounted[]>();
  let isDestroyed = false;

  function mountTree(node: NodeSpec): Mounted[] {
    const live = node.data?.len === undefined ? null : options.clipOf?.(node);
    const clip = live ? createLiveClip(node, live) : null;
    const element = clip?.element ?? document.createElement(node.tag);
    styleElement(element, node);
    const below = (node.children ?? []).map(mountTree);
    element.append(...below.map(([top]) => top!.element));
    return [{ node, element, clip }, ...below.flat()];
  }

  /**
   * Nodes on the same level are stacked in the order of the document, so elements must be inserted at the right place.
   */
  function keepOnly(isWanted: (node: NodeSpec) => boolean): void {
    let following: HTMLElement | null = null;
    for (const node of built.nodes.toReversed()) {
      let tree = trees.get(node);
      if (isWanted(node)) {
        if (!tree) {
          tree = mountTree(node);
          trees.set(node, tree);
          board.insertBefore(tree[0]!.element, following);
        }
        following = tree[0]!.element;
      } else if (tree) {
        for (const { clip } of tree) clip?.release();
        tree[0]!.element.remove();
        trees.delete(node);
      }
    }
  }

  /** Returns the visible nodes. */
  function draw(t: number, playing: boolean): Mounted[] {
    if (isDestroyed) return [];
    const moment: Moment = moments.at(t);
    const next = moments.nextScene(t);
    keepOnly((node) => moment.has(node) || node === next);
    const mounted = [...trees.values()].flat();
    for (const { node, element, clip } of mounted) {
      showValues(element, moment.get(node)?.values ?? null);
      clip?.follow(t, playing);
      if (element instanceof HTMLImageElement) void showPicture(element, pictureAt(node, t)!);
    }
    return mounted.filter(({ node }) => moment.has(node));
  }

  async function seek(t: number): Promise<void> {
    const arrivals = draw(t, false).map(async ({ node, element, clip }) => {
      if (!(element instanceof HTMLImageElement)) return clip?.seekEnd();
      const src = pictureAt(node, t)!;
      const isThere = await showPicture(element, src);
      if (!isThere && options.mode === 'bake') throw new Error(`picture:${src.split('/').at(-1)}`);
    });
    await Promise.all(arrivals);
  }

  function fillContainer(): void {
    const [across, down] = [
      container.clientWidth / built.board.width,
      container.clientHeight / built.board.height,
    ];
    board.style.transform = across === 1 && down === 1 ? '' : `scale(${across}, ${down})`;
  }

  const sizes = new ResizeObserver(fillContainer);
  function destroy(): void {
    isDestroyed = true;
    sizes.disconnect();
    keepOnly(() => false);
    board.remove();
  }

  container.append(board);
  fillContainer();
  sizes.observe(container);
  await seek(options.at ?? 0).catch((error) => {
    destroy();
    throw error;
  });
  // The board was transparent until now, so that a stage that replaces another one shows no empty cells.
  board.style.opacity = '';

  return {
    duration: built.duration,
    /** Stops at `t`, and resolves when everything visible has been decoded. */
    seek,
    /** Called for every frame of a playing preview. It waits for nothing and lets the clips run. `seek` stops them. */
    play: (t: number) => void draw(t, true),
    sameFrame: moments.areEqual,
    destroy,
  };
}
