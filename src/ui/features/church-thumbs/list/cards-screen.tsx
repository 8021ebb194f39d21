import { Copy, Image, Pencil, Plus, Sparkles, Trash2 } from 'lucide-react';
import { useState } from 'react';
import type { ThumbCardView } from '#church/thumbs/requests.ts';
import { NAME_MAX, SIZE_LABELS } from '#church/thumbs/thumb-limits.ts';
import type { OkAnswer } from '#shared/answer.ts';
import { SERVER } from '#ui/features/church-home/ko-church.ts';
import { ScreenHead } from '#ui/features/church-home/screen-head.tsx';
import { ServerLine, useServerLack } from '#ui/features/church-home/server-line.tsx';
import { dateText } from '#ui/features/home/home-lines.ts';
import { Button, IconButton } from '#ui/kit/controls/button.tsx';
import { TextField } from '#ui/kit/controls/fields.tsx';
import { type Outcome, OutcomeLine, useAnswer } from '#ui/kit/controls/form.tsx';
import { Chip, PanelState } from '#ui/kit/controls/panel.tsx';
import { Dialog, RiskDialog } from '#ui/kit/popups/popup.tsx';
import { AiDialog } from '../ai/ai-dialog.tsx';
import { answered, church } from '../core-calls.ts';
import { goToCard } from '../editor/open-card.ts';
import { failureOf, LIST } from '../ko-thumbs.ts';
import { usePictureUrl } from '../pictures.ts';
import styles from './cards.module.css';

/** Waits for a change to a card, reports a failure, and reloads the list. */
type Act = (call: Promise<OkAnswer>) => Promise<void>;

const readCards = () => answered(church().thumbCards());
const shownName = ({ name, title }: ThumbCardView) => name ?? (title || LIST.untitled);

interface AskProps {
  card: ThumbCardView;
  act: Act;
  onClose: () => void;
}

function RenameDialog({ card, act, onClose }: AskProps) {
  const [name, setName] = useState(card.name ?? '');
  const rename = () => act(church().thumbCardRename({ id: card.id, name })).then(onClose);
  return (
    <Dialog
      title={LIST.rename}
      onClose={onClose}
      actions={
        <Button kind="main" onClick={rename}>
          {LIST.rename}
        </Button>
      }
    >
      <div className={styles.form}>
        <TextField
          label={LIST.name}
          data-start
          value={name}
          placeholder={card.title}
          maxLength={NAME_MAX}
          onChange={setName}
          onKeyDown={({ key, nativeEvent }) => key === 'Enter' && !nativeEvent.isComposing && rename()}
        />
        <p>{LIST.nameHint}</p>
      </div>
    </Dialog>
  );
}

function RemoveDialog({ card, act, onClose }: AskProps) {
  return (
    <RiskDialog
      title={LIST.removeAsk(shownName(card))}
      text={LIST.removeHint}
      safe={LIST.cancel}
      risk={LIST.remove}
      onRisk={() => act(church().thumbCardRemove({ id: card.id })).then(onClose)}
      onClose={onClose}
    />
  );
}

const DIALOGS = { rename: RenameDialog, remove: RemoveDialog };

function Card({ card, act }: { card: ThumbCardView; act: Act }) {
  const { id, previewAt, size, updatedAt } = card;
  const url = usePictureUrl(`${id} ${previewAt}`, () => church().thumbCardPreview({ id }));
  const [asking, ask] = useState<keyof typeof DIALOGS | null>(null);
  const name = shownName(card);
  const Asked = asking && DIALOGS[asking];
  return (
    <li className={styles.card} aria-label={name}>
      <button
        type="button"
        className={styles.picture}
        aria-label={LIST.open(name)}
        onClick={() => goToCard(id)}
      >
        {url ? <img src={url} alt="" draggable={false} /> : <Image size={24} />}
      </button>
      <div className={styles.name}>
        <strong title={name}>{name}</strong>
        {card.ai && <Chip tone="accent">AI</Chip>}
        {card.savedAt !== null && <Chip tone="ok">{LIST.saved}</Chip>}
      </div>
      <div className={styles.foot}>
        <span>{`${SIZE_LABELS[size]} · ${dateText(new Date(updatedAt).toISOString(), new Date())}`}</span>
        <IconButton
          label={LIST.copy}
          icon={<Copy size={15} />}
          onClick={() => act(church().thumbCardCopy({ id, name: LIST.copyName(name) }))}
        />
        <IconButton label={LIST.rename} icon={<Pencil size={15} />} onClick={() => ask('rename')} />
        <IconButton label={LIST.remove} icon={<Trash2 size={15} />} onClick={() => ask('remove')} />
      </div>
      {Asked && <Asked card={card} act={act} onClose={() => ask(null)} />}
    </li>
  );
}

export function CardsScreen() {
  const [listed, setListed] = useAnswer(readCards);
  const [outcome, setOutcome] = useState<Outcome | null>(null);
  const [isAiOpen, setAiOpen] = useState(false);
  const hasNoServer = useServerLack() === 'none';
  const reload = async () => setListed(await readCards());
  const act: Act = async (call) => {
    const answer = await answered(call);
    setOutcome(answer.ok ? null : failureOf(answer));
    await reload();
  };
  return (
    <div className={styles.screen}>
      <ScreenHead title={LIST.title} hint={LIST.hint}>
        <Button
          size="large"
          icon={<Sparkles size={16} />}
          off={hasNoServer && SERVER.none(LIST.ai)}
          onClick={() => setAiOpen(true)}
        >
          {LIST.ai}
        </Button>
        <Button kind="main" size="large" icon={<Plus size={16} />} onClick={() => goToCard()}>
          {LIST.create}
        </Button>
      </ScreenHead>
      <ServerLine what={LIST.ai} />
      <OutcomeLine outcome={outcome} />
      {!listed && <PanelState kind="loading" title={LIST.loading} />}
      {listed?.ok === false && (
        <PanelState
          kind="failed"
          title={failureOf(listed).text}
          action={{ label: LIST.retry, onClick: reload }}
        />
      )}
      {listed?.ok && listed.cards.length === 0 && (
        <PanelState kind="empty" icon={<Image size={28} />} title={LIST.empty} text={LIST.emptyHint} />
      )}
      {listed?.ok && (
        <ul className={styles.cards}>
          {listed.cards.map((card) => (
            <Card key={card.id} card={card} act={act} />
          ))}
        </ul>
      )}
      {isAiOpen && <AiDialog onClose={() => setAiOpen(false)} onCardLeft={reload} />}
    </div>
  );
}
