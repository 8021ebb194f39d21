// The user's inquiries from the server. The core doesn't check them, so invalid ones are dropped here.
import {
  FEEDBACK_KINDS,
  FEEDBACK_TEXT_MAX,
  type FeedbackKind,
  isInquiryId,
  isOneOf,
  normalizeText,
} from '#diagnostics/feedback/formats.ts';
import { asRecord, listOf } from '#shared/record.ts';
import { INQUIRY } from './ko-feedback.ts';

const STATUSES = ['open', 'answered', 'closed'] as const;
const AUTHORS = ['user', 'staff'] as const;
const MAX_TITLE = 60;

interface Message {
  id: number;
  author: (typeof AUTHORS)[number];
  body: string;
  at: string;
}

export interface FeedbackInquiry {
  id: string;
  kind: FeedbackKind;
  /** The user's first message. */
  body: string;
  /** Null for one that only the server knows. */
  status: (typeof STATUSES)[number] | null;
  createdAt: string;
  hasDiag: boolean;
  messages: Message[];
}

export interface InquiryItem extends Pick<FeedbackInquiry, 'id' | 'kind' | 'status' | 'createdAt'> {
  title: string;
  unread: boolean;
}

const bodyOf = (value: unknown) => normalizeText(value, 1, 2 * FEEDBACK_TEXT_MAX);

function timeOf(value: unknown): string | null {
  const time = typeof value === 'string' ? Date.parse(value) : Number.NaN;
  return Number.isNaN(time) ? null : new Date(time).toISOString();
}

function messageOf(value: unknown): Message | null {
  const { id, author, ...told } = asRecord(value) ?? {};
  const [body, at] = [bodyOf(told.body), timeOf(told.at)];
  const isWhole = typeof id === 'number' && Number.isSafeInteger(id);
  return isWhole && isOneOf(AUTHORS, author) && body && at ? { id, author, body, at } : null;
}

export function parseFeedbackInquiry(value: unknown): FeedbackInquiry | null {
  const { id, kind, ...told } = asRecord(value) ?? {};
  const [body, createdAt] = [bodyOf(told.body), timeOf(told.createdAt)];
  if (!isInquiryId(id) || !isOneOf(FEEDBACK_KINDS, kind) || !body || !createdAt) return null;
  const status = STATUSES.find((known) => known === told.status) ?? null;
  const messages = listOf(told.messages).flatMap((each) => messageOf(each) ?? []);
  return { id, kind, body, status, createdAt, hasDiag: told.hasDiag === true, messages };
}

export function inquiryItemOf(value: unknown): InquiryItem | null {
  const told = asRecord(value);
  const inquiry = parseFeedbackInquiry({ ...told, body: told?.title ?? told?.body });
  if (!inquiry) return null;
  const { id, kind, status, createdAt, body } = inquiry;
  const letters = Array.from(body.split('\n')[0]!);
  const title = letters.slice(0, MAX_TITLE).join('') + (letters.length > MAX_TITLE ? '…' : '');
  return { id, kind, status, createdAt, title, unread: told?.unread === true };
}

type ThreadRow =
  | { kind: 'day'; key: string; text: string }
  | ({ kind: 'message'; key: string; first: boolean } & Omit<Message, 'id'>);

export function threadRows(inquiry: FeedbackInquiry, now: Date): ThreadRow[] {
  const opening: Message = { id: 0, author: 'user', body: inquiry.body, at: inquiry.createdAt };
  const rows: ThreadRow[] = [];
  let lastDay = '';
  for (const message of [opening, ...inquiry.messages]) {
    const { id, author, body, at } = message;
    const date = new Date(at);
    const day = date.toDateString();
    const text =
      day === now.toDateString() ? INQUIRY.today : date.toLocaleDateString('ko', { dateStyle: 'long' });
    if (day !== lastDay) rows.push({ kind: 'day', key: `day-${day}`, text });
    lastDay = day;
    const first = message === opening;
    rows.push({ kind: 'message', key: `m-${first ? 'first' : id}`, author, body, at, first });
  }
  return rows;
}
