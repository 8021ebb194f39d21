// What the two kinds of timing pass have in common.
import type { QxDesktop } from '#bridge/contract.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import type { Project, Transcript } from '#shared/project/project-types.ts';
import { fnv1aKey } from '#shared/text-key.ts';

export interface TimingBridge {
  transcribe: Pick<QxDesktop['transcribe'], 'retime' | 'retimeAhead' | 'cancel' | 'onState'>;
  shorts: Pick<QxDesktop['shorts'], 'speed'> & {
    precisionAlign: Pick<QxDesktop['shorts']['precisionAlign'], 'getState' | 'onState' | 'align' | 'cancel'>;
  };
}

export interface PassServices {
  bridge: TimingBridge;
  /** Merges a result into the project as it is by then. */
  land(command: EditCommand): void;
  /** `isFinal`: the transcript keeps that it was tried, so there is no other try. */
  fail(reason: string, isFinal: boolean): void;
  /** Something has begun, moved on or ended. */
  changed(): void;
}

export interface TimingWork {
  pass: 'ahead' | 'retime' | 'clip' | 'rest';
  percent: number | null;
}

/** Of one project. */
export interface Passes {
  /** Starts what is due. `wanted`: the clips that somebody waits for; `openClipId` only when it is its turn. */
  start(project: Project, wanted: readonly string[], openClipId?: string | null): void;
  /** Whether the clip's times are still going to be bettered by these passes. */
  isPending(project: Project, clipId: string): boolean;
  work(): TimingWork | null;
  /** Ends what runs. Its answer is dropped, and it doesn't count as tried. */
  stop(): void;
  /** What has failed may be tried again. */
  forgive(): void;
  /** Listens no more. */
  end(): void;
}

/** One call to the core. A stopped one keeps its place until the core has answered. */
export interface Run {
  isAlive: boolean;
  percent: number | null;
}

const contentKeys = new WeakMap<Transcript['words'], string>();

/** The same for the same words, whatever their times. */
export function contentKey({ words }: Transcript): string {
  const key = contentKeys.get(words) ?? fnv1aKey(words.map(({ text }) => text).join(' '));
  contentKeys.set(words, key);
  return key;
}
