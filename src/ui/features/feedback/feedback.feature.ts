import { auth, onUserChange } from '#ui/account/auth-store.ts';
import { tellFailedPress } from '#ui/kit/popups/failed-press.ts';
import { selected } from '#ui/kit/state/store.ts';
import { rejectionText } from '#ui/kit/words/ko-reasons.ts';
import type { Feature } from '#ui/places/feature.ts';
import { reportFailure } from '#ui/places/report-failure.ts';
import { feedback, loadFeedbackInbox, openFeedback, openInquiry } from './feedback-store.ts';
import { FEEDBACK } from './ko-feedback.ts';
import { countFilmsForRating, rating } from './rating.ts';
import { readStartNotes, startNotes } from './start-notes.ts';

/** Minimum time between checks for replies when the user returns to the window. */
const RELOAD_MS = 5 * 60_000;

/**
 * Logs uncaught page errors in the diagnostics that the user can send. A call that is refused right after a press is
 * told to the user as well, if nothing else has handled it.
 */
function logPageErrors(): void {
  window.addEventListener('error', ({ error }) => error && reportFailure('uncaught', error));
  window.addEventListener('unhandledrejection', ({ reason }) => {
    reportFailure('unhandled', reason);
    if (navigator.userActivation.isActive) tellFailedPress(rejectionText(reason));
  });
}

/** Loads the error-reporting client only when reports are enabled. */
async function startPageErrorReports(): Promise<void> {
  if ((await qxDesktop!.telemetry.enabled()) !== true) return;
  (await import('./page-error-client.ts')).startPageErrorClient();
}

function followInquiries(): void {
  let loadedAt = 0;
  const load = () => {
    loadedAt = Date.now();
    if (auth.get().state?.recommendConfigured) void loadFeedbackInbox();
  };
  onUserChange(() => {
    feedback.set({ items: null, failed: false, toast: null, threadId: null });
    load();
  });
  window.addEventListener('focus', () => Date.now() - loadedAt >= RELOAD_MS && load());
}

export const feature: Feature = {
  startUp: [
    { id: 'error-log', order: 5, run: logPageErrors },
    { id: 'error-reports', order: 10, run: startPageErrorReports },
    { id: 'start-notes', order: 230, waits: 'idle', run: readStartNotes },
    { id: 'inquiries', order: 240, waits: 'idle', run: followInquiries },
    { id: 'rating', order: 250, run: countFilmsForRating },
  ],
  homeLines: [
    {
      id: 'start-notes',
      order: 50,
      when: selected(startNotes, ({ crash, note }) => Boolean(crash ?? note)),
      view: async () => (await import('./start-note-lines.tsx')).StartNoteLines,
    },
    {
      id: 'rating',
      order: 60,
      when: selected(rating, ({ made }) => made !== null),
      view: async () => (await import('./rating-prompt.tsx')).RatingPrompt,
    },
  ],
  dialogs: [
    {
      id: 'feedback',
      order: 700,
      when: selected(feedback, ({ form, threadId, toast }) => form || Boolean(threadId ?? toast)),
      view: async () => (await import('./feedback-host.tsx')).FeedbackHost,
    },
  ],
  noticeTargets: [{ id: 'inquiry-reply', order: 110, open: ({ id }) => id && openInquiry(id) }],
  parts: [
    {
      id: 'feedback',
      slot: 'top-bar',
      order: 900,
      view: async () => (await import('./feedback-button.tsx')).FeedbackButton,
    },
  ],
  controls: [{ id: 'feedback', order: 9000, group: 'view', name: FEEDBACK.open, run: () => openFeedback() }],
};
