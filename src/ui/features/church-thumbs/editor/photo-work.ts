// The editor's work on photos. Each action ends in one edit or one message.
import type { OkAnswer } from '#shared/answer.ts';
import { failureOf } from '../ko-thumbs.ts';
import { cutOut, keepPicture } from '../pictures.ts';
import { type ThumbDoc, withBackground, withoutMoves, withPhoto } from '../thumb-doc.ts';
import type { Session } from './session.ts';

export const withNewPhoto = (doc: ThumbDoc, id: string | null) => withoutMoves(withPhoto(doc, id), 'person');

function settle<Fields extends object>(
  { store, edit }: Session,
  answer: OkAnswer<Fields>,
  change: (doc: ThumbDoc, fields: Fields) => ThumbDoc,
): void {
  store.set({ outcome: answer.ok ? null : failureOf(answer) });
  if (answer.ok) edit((doc) => change(doc, answer));
}

export async function takeFile(session: Session, file: Blob, kind: 'photo' | 'bg'): Promise<void> {
  const change = kind === 'photo' ? withNewPhoto : withBackground;
  settle(session, await keepPicture(file, kind), (doc, { id }) => change(doc, id));
}

export async function cutPerson(session: Session, photo: string): Promise<void> {
  session.store.set({ outcome: null });
  const answer = await cutOut(photo, (cutting) => session.store.set({ cutting }));
  session.store.set({ cutting: null });
  // The user may have chosen another photo meanwhile.
  settle(session, answer, (doc, { id, box }) =>
    doc.photos.photo === photo ? withPhoto(doc, photo, id, box) : doc,
  );
}
