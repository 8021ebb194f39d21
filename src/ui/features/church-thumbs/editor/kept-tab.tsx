import { Star, Trash2, UserRound } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import type { ThumbStore } from '#church/thumbs/requests.ts';
import { MAX_LOOKS, MAX_PREACHERS, NAME_MAX } from '#church/thumbs/thumb-limits.ts';
import { Button, IconButton } from '#ui/kit/controls/button.tsx';
import { TextField } from '#ui/kit/controls/fields.tsx';
import { useAnswer } from '#ui/kit/controls/form.tsx';
import { PanelSection, PanelState } from '#ui/kit/controls/panel.tsx';
import { useArmed } from '#ui/kit/controls/use-armed.ts';
import { useStore } from '#ui/kit/state/store.ts';
import { answered, church } from '../core-calls.ts';
import { EDITOR, failureOf, LIST } from '../ko-thumbs.ts';
import { artId, THEMES } from '../paint/themes.ts';
import { PictureView } from '../picture-view.tsx';
import { docOf, lookOf, withLook, withPreacher } from '../thumb-doc.ts';
import styles from './editor.module.css';
import type { Session } from './session.ts';

const readKept = () => church().thumbStore({ action: 'get' });

interface RowProps {
  name: string;
  picture: ReactNode;
  onUse: () => void;
  onForget: () => void;
  children?: ReactNode;
}

function KeptRow({ name, picture, onUse, onForget, children }: RowProps) {
  const [armed, arm] = useArmed('[data-forget]');
  return (
    <li className={styles.kept}>
      <button type="button" onClick={onUse}>
        <span>{picture}</span>
        {name}
      </button>
      {children}
      {armed ? (
        <Button kind="danger" data-forget onClick={onForget}>
          {EDITOR.forgetSure}
        </Button>
      ) : (
        <IconButton label={EDITOR.forget(name)} icon={<Trash2 size={15} />} onClick={() => arm(name)} />
      )}
    </li>
  );
}

function LookPicture({ look }: { look: object }) {
  const { photos, theme, variant } = docOf(look);
  return photos.background ? (
    <PictureView id={photos.background} />
  ) : (
    <PictureView set="art" id={artId(theme, variant)} />
  );
}

export function KeptTab({ session: { store, edit } }: { session: Session }) {
  const [kept, setKept] = useAnswer(readKept);
  const [lookName, setLookName] = useState('');
  const theme = useStore(store, ({ doc }) => doc.theme);
  const name = useStore(store, ({ doc }) => doc.text.name.trim());
  if (!kept) return null;
  if (!kept.ok) {
    const again = { label: LIST.retry, onClick: async () => setKept(await answered(readKept())) };
    return <PanelState kind="failed" title={EDITOR.unreadKept} action={again} />;
  }
  const { looks, preachers, defaultLookId } = kept;
  const newName = lookName.trim() || THEMES[theme].label;
  // Saving a preacher of the same name updates the existing entry.
  const otherPreachers = preachers.filter((preacher) => preacher.name !== name);

  async function keep(change: Partial<ThumbStore>) {
    const answer = await answered(church().thumbStore({ action: 'set', ...change }));
    store.set({ outcome: answer.ok ? null : failureOf(answer) });
    if (answer.ok) setKept(answer);
  }

  function keepLook() {
    const look = { id: crypto.randomUUID(), name: newName, doc: lookOf(store.get().doc), at: Date.now() };
    setLookName('');
    return keep({ looks: [look, ...looks] });
  }

  function keepPreacher() {
    const { text, photos, box } = store.get().doc;
    const person = { role: text.role.trim(), name, photoId: photos.photo, cutoutId: photos.cutout };
    const preacher = { id: crypto.randomUUID(), ...person, at: Date.now(), box: box ?? undefined };
    return keep({ preachers: [preacher, ...otherPreachers] });
  }

  return (
    <div>
      <PanelSection title={EDITOR.looks}>
        <p>{EDITOR.looksHint}</p>
        <div className={styles.buttons}>
          <TextField
            label={EDITOR.lookName}
            placeholder={newName}
            maxLength={NAME_MAX}
            value={lookName}
            onChange={setLookName}
          />
          <Button off={looks.length >= MAX_LOOKS && EDITOR.full(MAX_LOOKS)} onClick={keepLook}>
            {EDITOR.keepLook}
          </Button>
        </div>
        <ul>
          {looks.map((look) => (
            <KeptRow
              key={look.id}
              name={look.name}
              picture={<LookPicture look={look.doc} />}
              onUse={() => edit((doc) => withLook(doc, look.doc))}
              onForget={() => keep({ looks: looks.filter((other) => other !== look) })}
            >
              <IconButton
                label={EDITOR.asDefault(look.name)}
                icon={<Star size={15} fill={look.id === defaultLookId ? 'currentColor' : 'none'} />}
                pressed={look.id === defaultLookId}
                onClick={() => keep({ defaultLookId: look.id === defaultLookId ? null : look.id })}
              />
            </KeptRow>
          ))}
        </ul>
      </PanelSection>
      <PanelSection title={EDITOR.preachers}>
        <p>{EDITOR.preachersHint}</p>
        <div className={styles.buttons}>
          <Button
            off={
              name ? otherPreachers.length >= MAX_PREACHERS && EDITOR.full(MAX_PREACHERS) : EDITOR.needsName
            }
            onClick={keepPreacher}
          >
            {EDITOR.keepPreacher}
          </Button>
        </div>
        <ul>
          {preachers.map((preacher) => (
            <KeptRow
              key={preacher.id}
              name={`${preacher.name} ${preacher.role}`.trim()}
              picture={
                preacher.photoId ? (
                  <PictureView id={preacher.cutoutId ?? preacher.photoId} />
                ) : (
                  <UserRound size={18} />
                )
              }
              onUse={() => edit((doc) => withPreacher(doc, preacher))}
              onForget={() => keep({ preachers: preachers.filter((other) => other !== preacher) })}
            />
          ))}
        </ul>
      </PanelSection>
    </div>
  );
}
