import { randomUUID } from 'node:crypto';
import type { RequestFrame } from '#bridge/request-frame.ts';
import { failed, type OkAnswer } from '#shared/answer.ts';
import { currentFlavor } from '#shared/edition.ts';
import { type DiagLog, lineCount, redact } from '../diagnostic-log.ts';
import { clipDiag, scrubDiag } from '../scrub/scrub-diag.ts';
import type { FeedbackClient } from './feedback-client.ts';
import {
  type FeedbackPayload,
  foldPlatform,
  normalizeFeedbackText,
  pickFeedbackPayload,
  pickRatingPayload,
} from './formats.ts';
import { mailtoOf } from './mail-link.ts';

const DIAG_TICKET_MS = 10 * 60_000;

/** Keeps the last preview that the user has seen, so that exactly this text is sent. */
function createDiagTicket(now: () => number) {
  let held: { id: string; text: string; at: number } | null = null;
  return {
    hold(id: string, text: string): void {
      held = { id, text, at: now() };
    },
    peek: (id: string) => (held?.id === id && now() - held.at <= DIAG_TICKET_MS ? held.text : null),
    clear(id: string): void {
      if (held?.id === id) held = null;
    },
  };
}

export interface FeedbackServices {
  feedbackClient: FeedbackClient;
  diagLog: Pick<DiagLog, 'write' | 'tail'>;
  appVersion: string;
  home: string;
  host: string;
  now?: () => number;
}

interface MailServices {
  isSignedIn(): boolean;
  /** An automatic check doesn't open anything outside the application. */
  isSmokeTest: boolean;
  maxUrlLength: number;
  openExternal(url: string, where: string): Promise<boolean>;
}

export const outcomeOf = (answer: OkAnswer) => (answer.ok ? 'ok' : (answer.reason ?? 'failed'));

export function registerFeedbackChannels(
  { registerTrustedShortsHandle: handle }: Pick<RequestFrame, 'registerTrustedShortsHandle'>,
  services: FeedbackServices & MailServices,
): void {
  const { feedbackClient, diagLog, appVersion, home, host, now = Date.now } = services;
  const platform = foldPlatform(process.platform);
  const feedbackTicket = createDiagTicket(now);
  let feedbackSending = false;

  /** Logs the result with kinds, counts and reasons, never with a text, an address or an id. */
  function logged<Answer extends OkAnswer>(what: string, answer: Answer): Answer {
    diagLog.write('feedback', `${what} -> ${outcomeOf(answer)}`);
    return answer;
  }

  async function send({ kind, text, diagTicket, votes }: FeedbackPayload<unknown>): Promise<OkAnswer> {
    if (feedbackSending) return failed('busy');
    const diag = diagTicket === undefined ? undefined : feedbackTicket.peek(diagTicket);
    // The message isn't sent without the diagnostic text that the user wanted to include.
    if (diag === null) return failed('diag-expired');
    feedbackSending = true;
    try {
      const answer = await feedbackClient.send({ kind, text, appVersion, platform, diag, votes });
      if (answer.ok && diagTicket) feedbackTicket.clear(diagTicket);
      return answer;
    } finally {
      feedbackSending = false;
    }
  }

  async function mail({ kind, text: typed }: FeedbackPayload<unknown>): Promise<OkAnswer<{ smoke?: true }>> {
    const text = normalizeFeedbackText(typed);
    if (text === null) return failed('invalid');
    const { mail: address } = await feedbackClient.contact();
    if (!address) return failed('no-mail');
    if (services.isSmokeTest) return { ok: true, smoke: true };
    const link = mailtoOf(address, { kind, text, appVersion, platform }, services.maxUrlLength);
    return (await services.openExternal(link, 'feedback-mail').catch(() => false))
      ? { ok: true }
      : failed('failed');
  }

  handle('qx:shorts:feedback:contact', async () => {
    const contact = await feedbackClient.contact();
    return {
      ok: true,
      send: contact.send,
      mail: contact.mail !== null,
      appVersion,
      signedIn: services.isSignedIn(),
      sending: feedbackSending,
    };
  });

  handle('qx:shorts:feedback:preview', async () => {
    const text = clipDiag(scrubDiag(redact(await diagLog.tail()), { home, host })).trim();
    const ticket = randomUUID();
    feedbackTicket.hold(ticket, text);
    return { ok: true, ticket, text, lines: lineCount(text) };
  });

  handle('qx:shorts:feedback:send', async (_, payload) => {
    const picked = pickFeedbackPayload(payload);
    const what = `send ${picked?.kind ?? '-'} diag=${picked?.diagTicket ? 1 : 0} votes=${picked?.votes?.length ?? 0}`;
    return logged(what, picked ? await send(picked) : failed('invalid'));
  });

  handle('qx:shorts:feedback:mail', async (_, payload) => {
    const picked = pickFeedbackPayload(payload);
    return logged(`mail ${picked?.kind ?? '-'}`, picked ? await mail(picked) : failed('invalid'));
  });

  handle('qx:shorts:feedback:rate', async (_, payload) => {
    const { rating, note } = pickRatingPayload(payload, currentFlavor()) ?? {};
    const request = { kind: 'rating', text: note, appVersion, platform, rating };
    const answer = rating ? await feedbackClient.send(request, { anonymous: true }) : failed('invalid');
    return logged(
      `rate ${rating?.score ?? '-'} chips=${rating?.chips.length ?? 0} note=${note ? 1 : 0}`,
      answer,
    );
  });

  handle('qx:shorts:feedback:mine', feedbackClient.mine);
  handle('qx:shorts:feedback:thread', (_, payload) => feedbackClient.thread(payload?.id));
  handle('qx:shorts:feedback:reply', async (_, payload) =>
    logged('reply', await feedbackClient.reply(payload?.id, payload?.text)),
  );
}
