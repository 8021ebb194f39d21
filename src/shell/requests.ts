import type { FfmpegCheck } from '#media/ffmpeg/check-ffmpeg.ts';
import type { OrderKind, OrderName } from '#server/requests.ts';
import type { FailedAnswer, OkAnswer } from '#shared/answer.ts';
import type { Flavor } from '#shared/edition.ts';
import type { HeldKind } from './stores/held-results.ts';
import type { JobRow } from './stores/job-board.ts';
import type { TourState } from './stores/onboarding-store.ts';
import type { QuitLoss } from './stores/quit-losses.ts';
import type { FontStepState } from './window/font-step-controller.ts';
import type { FontStep } from './window/font-steps.ts';

export interface RuntimeInfo {
  channel: string;
  flavor: Flavor;
  buildCommit: string | null;
  generatedAt: string | null;
  appVersion: string;
  rendererVersion: string;
  shellVersion: string;
  packaged: boolean;
}

/** A component that ships with the application. */
export interface LicenseEntry {
  name: string;
  license: string;
  /** Set when the component's source code must be offered. */
  source?: unknown;
}

interface HeldPayload {
  projectId: string;
  kind: HeldKind;
}

export interface ShellRequests {
  'qx:shorts:onboarding:get': () => OkAnswer<TourState>;
  'qx:shorts:onboarding:set': (payload: { seenTour: boolean; tourVersion?: number }) => OkAnswer<TourState>;
  /** Without a payload, it only returns which hints were seen. */
  'qx:shorts:onboarding:coach': (
    payload?: { panel?: string; off?: true } | null,
  ) => { ok: true; seen: string[]; off: boolean } | FailedAnswer;
  'qx:shorts:jobs:get': () => JobRow[];
  'qx:shorts:jobs:seen': (id: string) => boolean;
  /** Returns what would be lost if the application quit now, or if the page were reloaded. */
  'qx:shorts:jobs:quit-losses': (payload: { reload: boolean }) => QuitLoss[];
  /** Takes the ids of orders whose answers the page couldn't use. The same wishes then get them again. */
  'qx:shorts:orders:give-back': (ids: readonly string[]) => void;
  /** Whether results of this kind that were ordered before come by themselves, for this project or for none. */
  'qx:shorts:orders:coming': (payload: { kind: OrderKind; projectId?: string }) => boolean;
  /** Names what the user has ordered and can't get any more. Each order is named once. */
  'qx:shorts:orders:missed': () => OrderName[];
  'qx:shorts:held:take': (payload: HeldPayload) => unknown;
  'qx:shorts:held:drop': (payload: HeldPayload & { isTaken?: true }) => boolean;
  'qx:shorts:held:peek': (projectId: string) => HeldKind[];
  'qx:shorts:held:list': () => Record<string, HeldKind[]>;
  /** Only in the default edition. */
  'qx:shorts:font-step:get': () => FontStepState;
  'qx:shorts:font-step:set': (payload: { step: FontStep }) => FontStepState;
  'qx:shorts:speed': (
    stage: 'flow' | 'editor' | 'precision' | 'cards' | 'dictionary',
    fields: Record<string, number | boolean>,
  ) => void;
  'qx:shorts:get-runtime-info': () => RuntimeInfo;
  'qx:shorts:check-ffmpeg': () => FfmpegCheck;
  'qx:shorts:licenses:get': () => LicenseEntry[];
  'qx:shorts:open-link': (payload: { url: string }) => { ok: boolean };
  'qx:shorts:open-privacy': () => { ok: boolean };
  'qx:shorts:open-terms': () => { ok: boolean };
  'qx:shorts:open-gpl-source': () => { ok: boolean };
}

export interface ShellPushes {
  'qx:shorts:jobs:state': JobRow[];
  'qx:shorts:auto-draft:window-hidden': { rendering: boolean };
}
