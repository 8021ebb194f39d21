/*
 * Collects a feedback message and sends it through the desktop bridge, with diagnostics and guide
 * votes if the user adds them. The draft and the running send live in a tracker outside the
 * component, so closing the dialog loses neither; a dialog opened later picks up the result.
 * Sending, a result left from before and a busy core all end in the same handler, which decides
 * what to reset and what to say. If the core can't send, the form offers mail or copied
 * diagnostics instead.
 */
import { Copy, Mail } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { FEEDBACK_KINDS, KIND_SUBJECT, normalizeFeedbackText } from '#diagnostics/feedback/formats.ts';
import type { DiagPreview } from '#diagnostics/requests.ts';
import { failed, type OkAnswer } from '#shared/answer.ts';
import { useTypedText } from '#ui/editor/project/use-leave-guard.tsx';
import { Button } from '#ui/kit/controls/button.tsx';
import { Segmented, Switch } from '#ui/kit/controls/fields.tsx';
import { Check, type Outcome, OutcomeLine, TextArea, useAnswer } from '#ui/kit/controls/form.tsx';
import { Dialog } from '#ui/kit/popups/popup.tsx';
import styles from './feedback.module.css';
import { copyDiagnostics, failureText, feedback, loadFeedbackInbox, readContact } from './feedback-store.ts';
import { forgetVotes, newestVotes } from './guide-votes.ts';
import { DIAG_COPY, FEEDBACK } from './ko-feedback.ts';
import { createSendTracker, type FeedbackDraft } from './send-tracker.ts';

const KINDS = FEEDBACK_KINDS.map((value) => ({ value, label: KIND_SUBJECT[value] }));
const CONTACT_POLL_MS = 1000;

/**
 * Made once for the module, so it outlives each dialog.
 */
const tracker = createSendTracker();
const close = () => feedback.set({ form: false });

/** "asked": the user wants to see the diagnostics, and the core hasn't sent them yet. */
type Preview = DiagPreview | 'asked' | null;

/**
 * The switch is on from the moment of asking, but the button that shows the text waits until the
 * preview has arrived.
 */
function DiagSwitch({ preview, onToggle }: { preview: Preview; onToggle: (on: boolean) => void }) {
  const [isShown, setShown] = useState(false);
  // False or null while there is nothing to show, otherwise the preview itself.
  const ready = preview !== 'asked' && preview;
  return (
    <>
      <div className={styles.switchRow}>
        <Switch label={FEEDBACK.diag} on={preview !== null} onToggle={onToggle} />
        <span>
          {FEEDBACK.diag}
          <small>{FEEDBACK.diagNote}</small>
        </span>
        {ready && (
          <Button kind="quiet" aria-expanded={isShown} onClick={() => setShown(!isShown)}>
            {isShown ? FEEDBACK.hideDiag : FEEDBACK.showDiag(ready.lines)}
          </Button>
        )}
      </div>
      {ready && isShown && (
        <textarea className={styles.diag} aria-label={FEEDBACK.diag} readOnly value={ready.text} />
      )}
    </>
  );
}

export function FeedbackDialog() {
  const votes = newestVotes();
  const bridge = qxDesktop!.shorts.feedback;
  const [contact, setContact] = useAnswer(readContact);
  const [draft, setDraft] = useState(tracker.draft);
  const [preview, setPreview] = useState<Preview>(null);
  const [withVotes, setWithVotes] = useState(false);
  // Starts as busy if a message from an earlier dialog is still on its way.
  const [isSending, setSending] = useState(tracker.busy);
  const [outcome, setOutcome] = useState<Outcome | null>(null);
  // Also tells whether the dialog is still mounted: the ref is null after closing, and late
  // answers check it.
  const form = useRef<HTMLDivElement>(null);
  const previewTurn = useRef(0);

  // The tracker gets the change first and the state is read back from it, so both hold the same
  // draft.
  const edit = (change: Partial<FeedbackDraft>) => {
    tracker.keep({ ...draft, ...change });
    setDraft(tracker.draft());
  };

  const toggleDiagnostics = async (on: boolean) => {
    // Each toggle takes a new turn, and an answer from an older turn is ignored. Switching on
    // (turn 1) and off (turn 2) before the answer comes leaves the switch off.
    const turn = ++previewTurn.current;
    setPreview(on ? 'asked' : null);
    if (!on) return;
    const answer = await bridge.preview().catch(() => null);
    if (turn !== previewTurn.current) return;
    // A failed preview puts the switch back to off, so the user doesn't believe that diagnostics
    // are attached.
    setPreview(answer?.ok ? answer : null);
    if (!answer?.ok) setOutcome({ text: failureText('diag-expired'), failed: true });
  };

  const showEnd = (answer: OkAnswer | null) => {
    setSending(false);
    // Null means that no earlier send left a result to report.
    if (!answer) return;
    // The ticket belongs to one preview. After a successful send or an expiry it is dropped, and
    // the user has to ask for a new one.
    if (answer.ok || answer.reason === 'diag-expired') void toggleDiagnostics(false);
    if (answer.ok) {
      setOutcome({ text: feedback.get().available ? FEEDBACK.sentInquiry : FEEDBACK.sent });
      // Reads the draft as the tracker holds it after the send, instead of assuming that it is
      // empty.
      setDraft(tracker.draft());
      setWithVotes(false);
      form.current?.querySelector('textarea')?.focus();
    } else if (answer.reason === 'busy') {
      // Marks the core as sending, which starts the polling below and blocks the send button. The
      // poll clears the mark once the core reports that it is free.
      setContact((facts) => facts && { ...facts, sending: true });
    } else {
      // Mail is suggested only where it could help: not for an invalid message, nor for expired
      // diagnostics, which the user can request again.
      const hint = contact?.mail && !['invalid', 'diag-expired'].includes(answer.reason ?? '');
      setOutcome({ text: `${failureText(answer.reason)}${hint ? ` ${FEEDBACK.orMail}` : ''}`, failed: true });
    }
  };

  // biome-ignore lint/correctness/useExhaustiveDependencies: once, for what an earlier dialog has sent
  useEffect(() => void tracker.idle().then(() => form.current && showEnd(tracker.takeNote())), []);

  // After a reload of the page, the core may still be sending an earlier message.
  useEffect(() => {
    if (!contact?.sending) return;
    // Each answer replaces contact and so runs this effect again, which gives one request at a
    // time, a second after the last answer, until sending is false.
    const timer = setTimeout(() => readContact().then(setContact, () => {}), CONTACT_POLL_MS);
    return () => clearTimeout(timer);
  }, [contact, setContact]);

  const sendFeedback = async () => {
    // Taken before the wait, so exactly the votes that were sent are forgotten afterwards, even if
    // the list or the checkbox has changed since.
    const sentVotes = withVotes ? votes : [];
    // Only a loaded preview has a ticket; the "asked" state has none, and the send button is busy
    // during it.
    const diagTicket = preview && preview !== 'asked' ? preview.ticket : undefined;
    setSending(true);
    setOutcome(null);
    const answer = await tracker.track(bridge.send({ ...draft, diagTicket, votes: sentVotes }), draft.text);
    // These two steps don't depend on the dialog, so they also run if it was closed during the
    // send.
    if (answer.ok) void loadFeedbackInbox();
    if (answer.ok && sentVotes.length > 0) forgetVotes(sentVotes);
    // Taking the note here keeps the next dialog from reporting the same result again. If this
    // dialog is gone, the note stays in the tracker for the next one.
    if (form.current) showEnd(tracker.takeNote() ?? answer);
  };

  const mailFeedback = async () => {
    const answer = await bridge.mail(draft).catch(() => failed('failed'));
    // The mail gets the draft alone, so a user who switched diagnostics on is told that they
    // aren't included.
    const opened = preview ? `${FEEDBACK.mailOpened} ${FEEDBACK.noDiagInMail}` : FEEDBACK.mailOpened;
    setOutcome(answer.ok ? { text: opened } : { text: failureText(answer.reason), failed: true });
  };

  useTypedText(draft.text);
  // False when the text is acceptable, otherwise the reason shown for the disabled buttons.
  const textOff = normalizeFeedbackText(draft.text) === null && FEEDBACK.length;
  const previous = contact?.sending && failureText('busy');
  // While contact is still null this is false, so the normal form appears first and changes only
  // once the core is known to be unable to send.
  const cannotSend = contact !== null && !contact.send;
  return (
    <Dialog
      wide
      title={FEEDBACK.title}
      onClose={close}
      actions={
        <>
          {contact?.mail && (
            <Button icon={<Mail size={16} />} off={textOff} onClick={mailFeedback}>
              {FEEDBACK.mail}
            </Button>
          )}
          {cannotSend ? (
            <Button kind="main" icon={<Copy size={16} />} onClick={() => copyDiagnostics().then(setOutcome)}>
              {DIAG_COPY.copy}
            </Button>
          ) : (
            <Button
              kind="main"
              off={textOff || previous}
              busy={isSending || preview === 'asked'}
              onClick={sendFeedback}
            >
              {FEEDBACK.send}
            </Button>
          )}
        </>
      }
    >
      {cannotSend && <p>{FEEDBACK.cannotSend}</p>}
      <div ref={form} className={styles.form}>
        {(!cannotSend || contact.mail || draft.text) && (
          <>
            <Segmented
              label={FEEDBACK.kind}
              value={draft.kind}
              choices={KINDS}
              onChange={(kind) => edit({ kind })}
            />
            <TextArea
              data-start
              label={FEEDBACK.text}
              rows={6}
              placeholder={FEEDBACK.placeholders[draft.kind]}
              value={draft.text}
              onChange={(text) => edit({ text })}
            />
          </>
        )}
        {!cannotSend && <DiagSwitch preview={preview} onToggle={toggleDiagnostics} />}
        {!cannotSend && votes.length > 0 && (
          <Check checked={withVotes} onChange={setWithVotes}>
            {FEEDBACK.votes(votes.length)}
          </Check>
        )}
        <OutcomeLine outcome={previous ? { text: previous } : outcome} />
      </div>
    </Dialog>
  );
}
