import { ChevronDown, MessageCircle } from 'lucide-react';
import { useRef, useState } from 'react';
import { type GuideArticle, guideArticles } from '#guides/articles/guide-articles.ts';
import { GUIDE_SECTIONS } from '#guides/articles/ko-articles.ts';
import { isChurch } from '#shared/edition.ts';
import { canSignIn } from '#ui/account/auth-store.ts';
import { EDITOR_TIP_COPY } from '#ui/features/coach/ko-coach.ts';
import { openFeedback } from '#ui/features/feedback/feedback-store.ts';
import { castVote, guideVotes } from '#ui/features/feedback/guide-votes.ts';
import { FEEDBACK } from '#ui/features/feedback/ko-feedback.ts';
import { NEWS } from '#ui/features/news/ko-news.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { placeAfterKey } from '#ui/kit/controls/place-after-key.ts';
import { useStore } from '#ui/kit/state/store.ts';
import { go } from '#ui/places/place.ts';
import { useRegistered } from '#ui/places/register.ts';
import './guide.css';
import { GuideVoteRow } from './guide-vote-row.tsx';
import { GUIDE } from './ko-guide.ts';

const SCREENS = { make: 'home', connections: 'connections' } as const;

/** Highlights the names of controls, which are written in square brackets. */
const stepParts = (step: string) =>
  // biome-ignore lint/suspicious/noArrayIndexKey: the pieces of a fixed text
  step.split(/\[(.+?)\]/).map((part, at) => (at % 2 ? <strong key={at}>{part}</strong> : part));

function Article({ id, title, summary, steps, action }: GuideArticle) {
  const saved = useStore(guideVotes, ({ votes }) => votes.find(({ article }) => article === id));
  const [stage, setStage] = useState<'asking' | 'thanked' | null>(null);
  const root = useRef<HTMLDetailsElement>(null);
  const focus = (selector: string, place = 0) =>
    root.current!.querySelectorAll<HTMLElement>(selector)[place]?.focus();
  return (
    <details ref={root} className="cguide-article" name="guide">
      <summary>
        <strong>{title}</strong>
        <span>{summary}</span>
        <ChevronDown size={16} />
      </summary>
      <ol data-single={steps.length === 1 || undefined}>
        {steps.map((step) => (
          <li key={step}>{stepParts(step)}</li>
        ))}
      </ol>
      {action && <Button onClick={() => go({ screen: SCREENS[action] })}>{GUIDE.actions[action]}</Button>}
      <GuideVoteRow
        article={id}
        saved={saved}
        asking={stage === 'asking'}
        thanked={stage === 'thanked'}
        onYes={() => {
          castVote({ article: id, helpful: true });
          setStage('thanked');
        }}
        onNo={() => {
          if (saved?.helpful !== false) castVote({ article: id, helpful: false });
          setStage('asking');
        }}
        onReason={(reason) => {
          castVote({ article: id, helpful: false, reason });
          setStage('thanked');
          focus('[data-guide-vote-no]');
        }}
        onReasonKey={(event, place) => {
          const to = placeAfterKey(
            event.key,
            place,
            root.current!.querySelectorAll('[data-guide-reason]').length,
          );
          if (to === null) return;
          event.preventDefault();
          focus('[data-guide-reason]', to);
        }}
      />
    </details>
  );
}

export function GuideScreen() {
  const screens = useRegistered('screens');
  const hasAccounts = useStore(canSignIn, (can) => can);
  // Without a server there is nothing to sign in to and no account to connect, so nothing explains it.
  const articles = guideArticles({
    tips: Object.values(EDITOR_TIP_COPY),
    news: NEWS,
    church: isChurch(),
  }).filter(
    ({ action, needsAccount }) =>
      (hasAccounts || !needsAccount) && (!action || screens.some(({ id }) => id === SCREENS[action])),
  );
  return (
    <div className="cguide">
      <header>
        <div>
          <h1>{GUIDE.title}</h1>
          <p>{GUIDE.about}</p>
        </div>
        <Button icon={<MessageCircle size={15} />} onClick={openFeedback}>
          {FEEDBACK.open}
        </Button>
      </header>
      {Object.entries(GUIDE_SECTIONS).map(([section, name]) => {
        const own = articles.filter((article) => article.section === section);
        if (own.length === 0) return null;
        return (
          <section key={section}>
            <h2>{name}</h2>
            {own.map((article) => (
              <Article key={article.id} {...article} />
            ))}
          </section>
        );
      })}
    </div>
  );
}
