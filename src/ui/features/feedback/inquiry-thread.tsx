import { useCallback, useEffect, useRef, useState } from 'react';
import { KIND_SUBJECT, normalizeInquiryReply } from '#diagnostics/feedback/formats.ts';
import { failed } from '#shared/answer.ts';
import { useTypedText } from '#ui/editor/project/use-leave-guard.tsx';
import { Button } from '#ui/kit/controls/button.tsx';
import { type Outcome, OutcomeLine, TextArea } from '#ui/kit/controls/form.tsx';
import { PanelState } from '#ui/kit/controls/panel.tsx';
import { Dialog } from '#ui/kit/popups/popup.tsx';
import styles from './feedback.module.css';
import { failureText, feedback, loadFeedbackInbox } from './feedback-store.ts';
import { type FeedbackInquiry, parseFeedbackInquiry, threadRows } from './inquiries.ts';
import { FEEDBACK, INQUIRY } from './ko-feedback.ts';

/** Unsent replies, by inquiry. */
const drafts = new Map<string, string>();

function Messages({ inquiry }: { inquiry: FeedbackInquiry }) {
  const list = useRef<HTMLOListElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the newest message is in view after every load
  useEffect(() => void list.current?.lastElementChild?.scrollIntoView({ block: 'start' }), [inquiry]);
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it
    <ol ref={list} className={styles.thread} tabIndex={0}>
      {threadRows(inquiry, new Date()).map((row) =>
        row.kind === 'day' ? (
          <li key={row.key} className={styles.day}>
            {row.text}
          </li>
        ) : (
          <li key={row.key} className={styles.message} data-author={row.author}>
            <div>{row.body}</div>
            <small>
              {INQUIRY.authors[row.author]} ·{' '}
              {new Date(row.at).toLocaleTimeString('ko', { timeStyle: 'short' })}
              {row.first && inquiry.hasDiag && ` · ${INQUIRY.withDiag}`}
            </small>
          </li>
        ),
      )}
    </ol>
  );
}

export function InquiryThread({ id }: { id: string }) {
  const [inquiry, setInquiry] = useState<FeedbackInquiry | null>(null);
  const [hasFailed, setFailed] = useState(false);
  const [text, setText] = useState(drafts.get(id) ?? '');
  const [isSending, setSending] = useState(false);
  const [outcome, setOutcome] = useState<Outcome | null>(null);

  const load = useCallback(async () => {
    setFailed(false);
    const answer = await qxDesktop!.shorts.feedback.thread({ id }).catch(() => null);
    const thread = answer?.ok ? parseFeedbackInquiry(answer.thread) : null;
    if (!thread) return setFailed(true);
    setInquiry(thread);
    // Opening the conversation marks its replies as read, so the inbox is loaded again.
    void loadFeedbackInbox();
  }, [id]);
  useEffect(() => void load(), [load]);
  useTypedText(text);

  const type = (typed: string) => {
    drafts.set(id, typed);
    setText(typed);
  };
  const reply = async () => {
    setSending(true);
    const answer = await qxDesktop!.shorts.feedback.reply({ id, text }).catch(() => failed('failed'));
    setSending(false);
    if (!answer.ok) return setOutcome({ text: failureText(answer.reason), failed: true });
    setOutcome({ text: answer.reopened ? INQUIRY.reopened : FEEDBACK.sent });
    if (drafts.get(id) === text) type('');
    void load();
  };

  const off =
    normalizeInquiryReply(text) === null && (text.trim() ? INQUIRY.replyLength : INQUIRY.replyPlaceholder);
  return (
    <Dialog
      wide
      title={inquiry ? `${INQUIRY.title} · ${KIND_SUBJECT[inquiry.kind]}` : INQUIRY.title}
      onClose={() => feedback.set({ threadId: null })}
      actions={
        <Button kind="main" off={off} busy={isSending} onClick={reply}>
          {FEEDBACK.send}
        </Button>
      }
    >
      <div className={styles.form}>
        {inquiry && <Messages inquiry={inquiry} />}
        {!inquiry && !hasFailed && <PanelState kind="loading" title={INQUIRY.loading} />}
        {!inquiry && hasFailed && (
          <PanelState
            kind="failed"
            title={INQUIRY.loadFailed}
            action={{ label: INQUIRY.retry, onClick: load }}
          />
        )}
        <TextArea
          data-start
          label={INQUIRY.reply}
          rows={3}
          placeholder={INQUIRY.replyPlaceholder}
          value={text}
          onChange={type}
        />
        <OutcomeLine outcome={outcome} />
      </div>
    </Dialog>
  );
}
