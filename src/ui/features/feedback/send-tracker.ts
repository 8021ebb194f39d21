import type { FeedbackKind } from '#diagnostics/feedback/formats.ts';
import { failed, type OkAnswer } from '#shared/answer.ts';

export interface FeedbackDraft {
  kind: FeedbackKind;
  text: string;
}

/** Keeps a typed message until it has been sent, and tells a reopened dialog how sending ended. */
export function createSendTracker() {
  let draft: FeedbackDraft = { kind: 'problem', text: '' };
  let inFlight: Promise<OkAnswer> | null = null;
  let note: OkAnswer | null = null;
  return {
    draft: () => draft,
    keep(next: FeedbackDraft): void {
      draft = next;
    },
    busy: () => inFlight !== null,
    idle: async () => inFlight,

    track(send: Promise<OkAnswer>, sentText: string): Promise<OkAnswer> {
      note = null;
      const tracked = send
        .catch((): OkAnswer => failed('failed'))
        .then((answer) => {
          if (inFlight === tracked) inFlight = null;
          if (answer.ok || answer.reason !== 'busy') note = answer;
          if (answer.ok && draft.text === sentText) draft = { ...draft, text: '' };
          return answer;
        });
      inFlight = tracked;
      return tracked;
    },

    takeNote(): OkAnswer | null {
      const taken = note;
      note = null;
      return taken;
    },
  };
}
