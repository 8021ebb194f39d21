import type { OkAnswer } from '#shared/answer.ts';
import type { Outcome } from '#ui/kit/controls/form.tsx';
import { go } from '#ui/places/place.ts';
import { newDoc, previewOf } from '../cards.ts';
import { answered, church } from '../core-calls.ts';
import { createComposer } from '../paint/painter.ts';
import { docOf } from '../thumb-doc.ts';
import { createSession, type Session } from './session.ts';

let greeting: Outcome | null = null;

export function goToCard(id?: string, outcome: Outcome | null = null): void {
  greeting = outcome;
  go({ screen: 'church-thumb', id });
}

export async function openCard(
  cardId?: string,
): Promise<OkAnswer<{ session: Session; name: string | null }>> {
  const stored = cardId ? await answered(church().thumbCardOpen({ id: cardId })) : null;
  if (stored && !stored.ok) return stored;
  const id = cardId ?? crypto.randomUUID();
  const compose = createComposer();
  const session = createSession(
    stored
      ? { doc: docOf(stored.doc), size: stored.card.size, saving: 'saved', outcome: greeting }
      : { doc: await newDoc(), size: 'wide', saving: 'new', outcome: null },
    {
      preview: (doc, size) => previewOf(doc, size, compose),
      save: (card) => answered(church().thumbCardSave({ id, ...card })),
    },
  );
  return { ok: true, session, name: stored?.card.name ?? null };
}
