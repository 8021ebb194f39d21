import { SquarePlay, Undo2 } from 'lucide-react';
import { useLayoutEffect } from 'react';
import { MAX_CHANNEL_INPUT } from '#channel/plans/insight-records.ts';
import { mayHaveServer } from '#ui/account/auth-store.ts';
import { dateText } from '#ui/features/home/home-lines.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { TextField } from '#ui/kit/controls/fields.tsx';
import { OutcomeLine } from '#ui/kit/controls/form.tsx';
import { Chip, Tabs } from '#ui/kit/controls/panel.tsx';
import { Spinner } from '#ui/kit/controls/progress.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import type { Place } from '#ui/places/place.ts';
import { Slot } from '#ui/places/placed.tsx';
import { AnalysisView } from './analysis-view.tsx';
import styles from './channel.module.css';
import {
  analyzeChannel,
  type ChannelState,
  channel,
  hasEarlierAnalysis,
  showEarlierAnalysis,
} from './channel-store.ts';
import { EXAMPLE } from './example.ts';
import { CHANNEL } from './ko-my-channel.ts';
import { PlansTab } from './plans-tab.tsx';

/** The place's `id` is either a tab or a channel to analyse. */
export function ChannelPage({ place }: { place: Place }) {
  const state = useStore(channel, (all) => all);
  const { input, analysis } = state;
  const hasServer = useStore(mayHaveServer, (has) => has);
  const tab = hasServer ? state.tab : 'watch';
  useLayoutEffect(() => {
    const named = CHANNEL.tabs.find(({ value }) => value === place.id);
    if (named) channel.set({ tab: named.value });
    else if (place.id) {
      channel.set({ tab: 'analysis', input: place.id });
      void analyzeChannel({ again: false });
    }
  }, [place]);
  return (
    <div className={styles.screen}>
      <h1>{CHANNEL.title}</h1>
      {hasServer && (
        <Tabs
          label={CHANNEL.title}
          value={tab}
          tabs={CHANNEL.tabs}
          toEnds
          onChange={(next) => channel.set({ tab: next })}
        />
      )}
      {tab === 'analysis' && <ChannelHero {...state} />}
      {tab === 'plans' && <PlansTab state={state} />}
      {tab === 'watch' && (
        <Slot name="my-channel" props={{ input, analysed: analysis?.insights.channel ?? null }} />
      )}
    </div>
  );
}

function ChannelHero({ input, analysis, partial, analysisNote }: ChannelState) {
  const view = () => {
    if (partial)
      return partial.stats && <AnalysisView insights={{ ...partial.stats, sections: partial.sections }} />;
    if (analysis) {
      const aside = (
        <span className={styles.line}>
          {dateText(analysis.at, new Date())}
          {hasEarlierAnalysis() && (
            <Button kind="quiet" icon={<Undo2 size={15} />} onClick={showEarlierAnalysis}>
              {CHANNEL.earlier}
            </Button>
          )}
          <Button onClick={() => channel.set({ tab: 'plans' })}>{CHANNEL.toPlans}</Button>
        </span>
      );
      return (
        <>
          <OutcomeLine outcome={analysis.isCut ? { text: CHANNEL.cut, failed: true } : null} />
          <AnalysisView insights={analysis.insights} aside={aside} />
        </>
      );
    }
    const mark = (
      <span className={styles.line}>
        {CHANNEL.exampleLead} <Chip tone="accent">{CHANNEL.example}</Chip>
      </span>
    );
    return !analysisNote && <AnalysisView insights={EXAMPLE} aside={mark} isExample />;
  };
  return (
    <>
      <form
        className={styles.line}
        onSubmit={(event) => {
          event.preventDefault();
          void analyzeChannel();
        }}
      >
        <TextField
          label={CHANNEL.input}
          placeholder={CHANNEL.inputHint}
          size="large"
          icon={<SquarePlay size={18} />}
          maxLength={MAX_CHANNEL_INPUT}
          value={input}
          onChange={(typed) => channel.set({ input: typed })}
        />
        <Button
          kind="main"
          size="large"
          type="submit"
          busy={partial !== null}
          off={!input.trim() && CHANNEL.needInput}
        >
          {CHANNEL.analyse}
        </Button>
      </form>
      <OutcomeLine outcome={analysisNote} />
      {view()}
      {partial && (
        <p className={styles.line} role="status">
          <Spinner /> {CHANNEL.analysing}
        </p>
      )}
    </>
  );
}
