/**
 * Describes a film as data, which the builder makes from a plan and the runtime shows. Places are pixels of the board.
 */
import type { Size } from '#shared/render/render-types.ts';

/** Numbers are pixels, except for `opacity`, `zIndex`, `lineHeight` and `fontWeight`. */
export type NodeStyle = Record<string, string | number | undefined>;

export interface NodeSpec {
  /** Unique within a build, and never made from the user's text. */
  key: string;
  tag: 'div' | 'img' | 'span';
  cls?: string;
  style: NodeStyle;
  children?: NodeSpec[];
  /** Plain text without markup. */
  text?: string;
  src?: string;
  /** Still number 1 belongs to second `start` of the film. */
  frames?: { pattern: string; count: number; start: number };
  /** Written as `data-` attributes. */
  data?: Record<string, string>;
}

/** `clipInset` is the share of the width that is hidden on each side. */
export type TweenProp = 'opacity' | 'x' | 'y' | 'scale' | 'visible' | 'clipInset';
export type Ease = 'linear' | 'sine.inOut' | 'power2.out' | 'power2.inOut' | 'power3.out' | 'expo.out';

export interface Tween {
  key: string;
  prop: TweenProp;
  from: number;
  to: number;
  /** Seconds of the film. */
  at: number;
  /** 0 changes the value at once. */
  dur: number;
  ease: Ease;
}

export interface Drawing {
  nodes: NodeSpec[];
  tweens: Tween[];
}

export interface BuiltStage extends Drawing {
  board: Size;
  duration: number;
  /** Font families in use, sorted. */
  fonts: string[];
}

/** Returns all nodes of the trees, parents before their children. */
export function allNodes(nodes: readonly NodeSpec[]): NodeSpec[] {
  return nodes.flatMap((node) => [node, ...allNodes(node.children ?? [])]);
}

/** The stacking levels of the top-level nodes. */
export const LEVELS = {
  paper: 0,
  lights: 3,
  openDim: 5,
  mat: 9,
  firstScene: 10,
  /** All scenes after the thirtieth share this level and are stacked in the order of the document. */
  lastScene: 39,
  passingLight: 40,
  corners: 45,
  fixed: 50,
  vignette: 60,
  endDim: 70,
};
