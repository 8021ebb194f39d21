import type { QxDesktop } from '#bridge/contract.ts';
import type { AutomaticCommand } from '#shared/project/edit-commands.ts';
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
  land(command: AutomaticCommand): void;
  /** `isFinal`: the transcript records the attempt, so that it isn't repeated. */
  fail(reason: string, isFinal: boolean): void;
  /** Called when a pass has started, progressed or ended. */
  changed(): void;
}

export interface TimingWork {
  pass: 'ahead' | 'retime' | 'clip' | 'rest';
  percent: number | null;
}

export interface Passes {
  /**
   * Starts the necessary passes. `wanted` are the clips for which an export waits; `openClipId` is given only when the
   * open clip's turn has come.
   */
  start(project: Project, wanted: readonly string[], openClipId?: string | null): void;
  /** Whether these passes will still improve the clip's times. */
  isPending(project: Project, clipId: string): boolean;
  work(): TimingWork | null;
  /** Stops the running pass. Its result is ignored, and it doesn't count as an attempt. */
  stop(): void;
  /** Allows failed passes to run again. */
  forgive(): void;
  /** Stops listening to the core. */
  end(): void;
}

/** One call to the core. A stopped call stays registered until the core has responded. */
export interface Run {
  isAlive: boolean;
  percent: number | null;
}

const contentKeys = new WeakMap<Transcript['words'], string>();

/** Returns the same key for the same words, whatever their times. */
export function contentKey({ words }: Transcript): string {
  const key = contentKeys.get(words) ?? fnv1aKey(words.map(({ text }) => text).join(' '));
  contentKeys.set(words, key);
  return key;
}
