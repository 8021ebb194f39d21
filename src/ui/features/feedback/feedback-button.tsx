/*
 * Renders the icon button that opens the feedback form; the wrapper keeps the click event out of
 * openFeedback.
 */
import { MessageCircle } from 'lucide-react';
import { IconButton } from '#ui/kit/controls/button.tsx';
import { openFeedback } from './feedback-store.ts';
import { FEEDBACK } from './ko-feedback.ts';

export function FeedbackButton() {
  return (
    <IconButton icon={<MessageCircle size={16} />} label={FEEDBACK.open} onClick={() => openFeedback()} />
  );
}
