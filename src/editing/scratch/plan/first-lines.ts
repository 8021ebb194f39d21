// Remembers what the script said before the user edited it.
import type { ScratchScene } from './planned.ts';

export type FirstLine = NonNullable<ScratchScene['first']>;

export function firstLineOf({
  first,
  text,
  card,
  image,
  action,
  video,
  shots,
  stock,
}: ScratchScene): FirstLine {
  const { kind, label, isTyped } = card ?? { kind: '', label: '' };
  return first ?? { text, label, kind, isTyped, image, action, video, shots, stock };
}

/** Returns the script's line from which the typed one was made. It is another scene's after the user has swapped two. */
export const sourceOfLine = (scenes: readonly ScratchScene[], at: number, text: string): FirstLine =>
  scenes.map(firstLineOf).find((first) => first.text === text) ?? firstLineOf(scenes[at]!);
