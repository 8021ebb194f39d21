import { MessageCircle, X } from 'lucide-react';
import { Button, IconButton } from '#ui/kit/controls/button.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import styles from './feedback.module.css';
import { FeedbackDialog } from './feedback-dialog.tsx';
import { feedback, openInquiry } from './feedback-store.ts';
import type { InquiryItem } from './inquiries.ts';
import { InquiryThread } from './inquiry-thread.tsx';
import { INQUIRY } from './ko-feedback.ts';

const dismiss = () => feedback.set({ toast: null });

function InquiryToast({ item }: { item: InquiryItem }) {
  const view = () => {
    dismiss();
    openInquiry(item.id);
  };
  return (
    <div className={styles.toast} role="status" data-inquiry-toast>
      <MessageCircle size={20} />
      <span>
        <strong>{INQUIRY.answered}</strong>
        <small>{item.title}</small>
      </span>
      <Button data-inquiry-toast-view onClick={view}>
        {INQUIRY.view}
      </Button>
      <IconButton icon={<X size={16} />} label={INQUIRY.close} onClick={dismiss} />
    </div>
  );
}

/** Shows one of these at a time: the form, a conversation, or the notice of a reply. */
export function FeedbackHost() {
  const { form, threadId, toast } = useStore(feedback, (state) => state);
  if (form) return <FeedbackDialog />;
  if (threadId) return <InquiryThread key={threadId} id={threadId} />;
  return toast && <InquiryToast item={toast} />;
}
