import { Link2, Plus, X } from 'lucide-react';
import { type FormEvent, useCallback, useEffect, useState } from 'react';
import type { ChannelWatchState } from '#channel/watch/requests.ts';
import { MAX_CHANNEL_INPUT } from '#channel/watch/watch-rules.ts';
import { isChurch } from '#shared/edition.ts';
import { canSignIn } from '#ui/account/auth-store.ts';
import { answerRefusal } from '#ui/account/sheets.ts';
import { Button, IconButton } from '#ui/kit/controls/button.tsx';
import { Switch, TextField } from '#ui/kit/controls/fields.tsx';
import { OutcomeLine } from '#ui/kit/controls/form.tsx';
import { PanelState } from '#ui/kit/controls/panel.tsx';
import { createStore, useStore } from '#ui/kit/state/store.ts';
import { errorText } from '#ui/kit/words/ko-reasons.ts';
import type { Slots } from '#ui/places/feature.ts';
import { DraftsCard } from './drafts-card.tsx';
import { ADD_REFUSALS, PLAIN_REFUSALS, WATCH } from './ko-watch.ts';
import styles from './watch.module.css';

const watch = () => qxDesktop!.shorts.channelWatch;

/** Keeps the typed text while the user is on another screen. */
const field = createStore<{ typed: string | null }>({ typed: null });

function useWatchState() {
  const [state, setState] = useState<ChannelWatchState | 'loading' | 'unread'>('loading');
  const read = useCallback(async () => {
    const answer = await watch()
      .get()
      .catch(() => null);
    setState(answer ?? 'unread');
  }, []);
  useEffect(() => {
    void read();
    return watch().onState(setState);
  }, [read]);
  return { state, read };
}

export function WatchCard(props: Slots['my-channel']) {
  const { state, read } = useWatchState();
  const hasAccounts = useStore(canSignIn, (can) => can);
  if (state === 'loading') return <PanelState kind="loading" title={WATCH.loading} />;
  if (state === 'unread') {
    const action = { label: WATCH.again, onClick: read };
    return <PanelState kind="failed" title={WATCH.unread} text={WATCH.unreadNext} action={action} />;
  }
  const hasDrafts = hasAccounts && !isChurch();
  return (
    <div className={styles.watch}>
      <Channels {...props} state={state} hasAccounts={hasAccounts} hasDrafts={hasDrafts} />
      {hasDrafts && <DraftsCard isOn={state.channels.some(({ autoDraft }) => autoDraft)} />}
    </div>
  );
}

type Asked = { input: string } | { id: string; title: string };

/** The server finds a channel by its handle, which needs a sign-in. */
async function addChannel(channel: Asked) {
  const answer = await watch().add(channel);
  if (answer.ok || answer.reason !== 'login') return answer;
  return (await answerRefusal('auth')).next === 'retry' ? watch().add(channel) : answer;
}

interface ChannelsProps {
  state: ChannelWatchState;
  hasAccounts: boolean;
  hasDrafts: boolean;
}

function Channels(props: Slots['my-channel'] & ChannelsProps) {
  const { input, analysed, hasAccounts, hasDrafts } = props;
  const { channels, max, broken } = props.state;
  const refusals = hasAccounts ? ADD_REFUSALS : PLAIN_REFUSALS;
  const typed = useStore(field, (own) => own.typed) ?? (analysed ? '' : input);
  const [isAdding, setAdding] = useState(false);
  const [fault, setFault] = useState<string | null>(null);
  const showThrown = (error: unknown) => setFault(errorText(error) ?? WATCH.unsaved);
  const change = (asked: Promise<unknown>) => asked.then(() => setFault(null), showThrown);

  const add = async (channel: Asked) => {
    setAdding(true);
    try {
      const answer = await addChannel(channel);
      setFault(answer.ok ? null : refusals[answer.reason]);
      if (answer.ok && 'input' in channel) field.set({ typed: '' });
    } catch (error) {
      showThrown(error);
    }
    setAdding(false);
  };
  const submit = (event: FormEvent) => {
    event.preventDefault();
    if (typed.trim() && !isAdding) void add({ input: typed });
  };
  const problem = fault ?? (broken ? WATCH.broken : null);

  return (
    <section className={styles.group}>
      <header>
        <h2>{WATCH.title}</h2>
        <small>{WATCH.count(channels.length, max)}</small>
      </header>
      <p>{WATCH.lead}</p>
      <form className={styles.add} onSubmit={submit}>
        <TextField
          label={hasAccounts ? WATCH.field : WATCH.plainField}
          placeholder={hasAccounts ? WATCH.placeholder : WATCH.plainPlaceholder}
          icon={<Link2 size={16} />}
          size="large"
          maxLength={MAX_CHANNEL_INPUT}
          value={typed}
          onChange={(text) => field.set({ typed: text })}
        />
        <Button type="submit" kind="main" size="large" busy={isAdding} off={!typed.trim() && WATCH.typeFirst}>
          {WATCH.add}
        </Button>
      </form>
      {analysed && !channels.some(({ id }) => id === analysed.id) && (
        <Button
          className={styles.known}
          icon={<Plus size={15} />}
          busy={isAdding}
          onClick={() => add(analysed)}
        >
          {WATCH.addKnown(analysed.title)}
        </Button>
      )}
      <OutcomeLine outcome={problem ? { text: problem, failed: true } : null} />
      {channels.length > 0 && (
        <ul className={styles.card}>
          {channels.map(({ id, title, autoDraft }) => (
            <li key={id} className={styles.channel}>
              <span className={styles.initial} aria-hidden>
                {[...title][0] ?? '?'}
              </span>
              <strong title={id}>{title || WATCH.unnamed}</strong>
              {hasDrafts && (
                <>
                  <span aria-hidden>{WATCH.drafts}</span>
                  <Switch
                    label={WATCH.draftSwitch(title || id)}
                    on={autoDraft === true}
                    onToggle={(on) => change(watch().auto({ id, on }))}
                  />
                </>
              )}
              <IconButton
                icon={<X size={16} />}
                label={WATCH.remove(title || id)}
                onClick={() => change(watch().remove({ id }))}
              />
            </li>
          ))}
        </ul>
      )}
    </section>
  );
}
