import { X } from 'lucide-react';
import { useEffect, useState } from 'react';
import { KIND_SUBJECT } from '#diagnostics/feedback/formats.ts';
import { dateText } from '#ui/features/home/home-lines.ts';
import { Button, IconButton } from '#ui/kit/controls/button.tsx';
import { Chip } from '#ui/kit/controls/panel.tsx';
import { readKept, writeKept } from '#ui/kit/state/page-storage.ts';
import { useStore } from '#ui/kit/state/store.ts';
import styles from './feedback.module.css';
import { feedback, loadFeedbackInbox, openInquiry } from './feedback-store.ts';
import type { InquiryItem } from './inquiries.ts';
import { INQUIRY } from './ko-feedback.ts';

const HINT_KEY = 'inquiry-hint-closed';
const STATUS_TONES = { unread: 'accent', open: undefined, answered: 'ok', closed: undefined } as const;

function InquiryRow({ item, now }: { item: InquiryItem; now: Date }) {
  const status = item.unread ? 'unread' : item.status;
  return (
    <button
      type="button"
      className={styles.inquiry}
      data-inquiry-row={status ?? ''}
      onClick={() => openInquiry(item.id)}
    >
      <span>
        <strong>{item.title}</strong>
        <small>
          {KIND_SUBJECT[item.kind]} · {dateText(item.createdAt, now)}
        </small>
      </span>
      {status && <Chip tone={STATUS_TONES[status]}>{INQUIRY.statuses[status]}</Chip>}
    </button>
  );
}

function SignInHint({ onLogin }: { onLogin: () => void }) {
  const [isClosed, setClosed] = useState(() => readKept(HINT_KEY) === true);
  if (isClosed) return null;
  const close = () => {
    writeKept(HINT_KEY, true);
    setClosed(true);
  };
  return (
    <div className={styles.listLine}>
      <span>
        {INQUIRY.hint} <strong>{INQUIRY.hintBold}</strong>
      </span>
      <Button onClick={onLogin}>{INQUIRY.login}</Button>
      <IconButton icon={<X size={16} />} label={INQUIRY.hide} onClick={close} />
    </div>
  );
}

/** `onLogin` is given for guests who can sign in. */
export function InquiryList({ onLogin }: { onLogin?: () => void }) {
  const { items, available, failed } = useStore(feedback, (state) => state);
  useEffect(() => void loadFeedbackInbox(), []);
  if (!available) return null;
  const now = new Date();
  return (
    <>
      {onLogin && <SignInHint onLogin={onLogin} />}
      {!items && (
        <div className={styles.listLine} role="status">
          <span>{failed ? INQUIRY.loadFailed : INQUIRY.loading}</span>
          {failed && <Button onClick={loadFeedbackInbox}>{INQUIRY.retry}</Button>}
        </div>
      )}
      {items?.length === 0 && (
        <div className={styles.listLine} data-inquiry-empty>
          <span>{INQUIRY.empty}</span>
        </div>
      )}
      {items?.map((item) => (
        <InquiryRow key={item.id} item={item} now={now} />
      ))}
    </>
  );
}
