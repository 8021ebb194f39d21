import { Sparkles } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { fitHelp, fitLine, type PlatformFit, parseTags } from '#channel/publish/rules/platform-fit.ts';
import type { OwnText } from '#channel/publish/rules/upload-form.ts';
import { PLATFORM_NAMES, POST_LIMITS } from '#shared/social.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { Select, TextField } from '#ui/kit/controls/fields.tsx';
import { Check, type Outcome, OutcomeLine, TextArea, useAnswer } from '#ui/kit/controls/form.tsx';
import { Chip } from '#ui/kit/controls/panel.tsx';
import { changeTexts, takeTextsBack, writeTexts } from './form-actions.ts';
import { TEXTS } from './ko-publish.ts';
import styles from './publish.module.css';
import type { PublishSet } from './publish-store.ts';
import { keepUploadLanguage, type UploadLanguage, uploadLanguage } from './upload-texts.ts';

const LANGUAGES = Object.entries(TEXTS.languages).map(([value, label]) => ({
  value: value as UploadLanguage,
  label,
}));
const isCopyOffered = () => qxDesktop!.shorts.copy.supported();

interface TextPairProps {
  name: string;
  texts: OwnText;
  onChange(change: Partial<OwnText>): void;
  /** Buttons beside the name. */
  children?: ReactNode;
}

export function TextPair({ name, texts: { description, tagText }, onChange, children }: TextPairProps) {
  return (
    <div className={styles.stack}>
      <div className={styles.line}>
        <small className="figures">{`${name} ${description.length}/${POST_LIMITS.description}`}</small>
        {children}
      </div>
      <TextArea
        label={name}
        placeholder={TEXTS.descriptionHint}
        rows={4}
        maxLength={POST_LIMITS.description}
        value={description}
        onChange={(text) => onChange({ description: text })}
      />
      <div className={styles.line}>
        <TextField
          label={`${name} ${TEXTS.tags}`}
          placeholder={TEXTS.tagsHint}
          value={tagText}
          onChange={(text) => onChange({ tagText: text })}
        />
        <span className="figures">{`${TEXTS.tags} ${parseTags(tagText).length}/${POST_LIMITS.tags}`}</span>
      </div>
    </div>
  );
}

/** Fields for the shared texts, and separate ones for each selected platform that needs them. */
export function PostTextFields({ set, fits }: { set: PublishSet; fits: readonly PlatformFit[] }) {
  const { form, items, earlierTexts } = set;
  const [isOffered] = useAnswer(isCopyOffered);
  const [language, setLanguage] = useState(uploadLanguage);
  const [isWriting, setWriting] = useState(false);
  const [outcome, setOutcome] = useState<Outcome | null>(null);
  const write = async () => {
    setWriting(true);
    setOutcome(await writeTexts(set));
    setWriting(false);
  };
  const pickLanguage = (picked: UploadLanguage) => {
    keepUploadLanguage(picked);
    setLanguage(picked);
  };
  // A video with a text of its own is posted without the shared one.
  const isUsed = items.some(({ description }) => description === undefined);
  if (!isUsed && fits.length === 0) return null;
  return (
    <section className={styles.card}>
      {isUsed && (
        <TextPair
          name={items.length > 1 ? TEXTS.shared : TEXTS.description}
          texts={form}
          onChange={changeTexts}
        >
          {isOffered && items.length === 1 && items[0]!.row.text.trim() && (
            <>
              {earlierTexts.length > 0 && (
                <Button kind="quiet" onClick={takeTextsBack}>
                  {TEXTS.putBack}
                </Button>
              )}
              <Select label={TEXTS.language} value={language} choices={LANGUAGES} onChange={pickLanguage} />
              <Button icon={<Sparkles size={15} />} busy={isWriting} onClick={write}>
                {TEXTS.write}
              </Button>
            </>
          )}
        </TextPair>
      )}
      <OutcomeLine outcome={outcome} />
      {fits.map((fit) => {
        const name = PLATFORM_NAMES[fit.platform];
        const own = form.own[fit.platform];
        const setOwn = (texts?: OwnText) => changeTexts({ own: { ...form.own, [fit.platform]: texts } });
        return (
          <div key={fit.platform} className={styles.stack}>
            <div className={styles.line}>
              <Check
                checked={own !== undefined}
                onChange={(isOwn) =>
                  setOwn(isOwn ? { description: form.description, tagText: form.tagText } : undefined)
                }
              >
                {TEXTS.own(name)}
              </Check>
              {fit.level !== 'ok' && (
                <span title={fitHelp(fit)}>
                  <Chip tone={fit.level === 'over' ? 'fail' : 'warn'}>{fitLine(fit)}</Chip>
                </span>
              )}
            </div>
            {own && (
              <TextPair
                name={`${name} ${TEXTS.description}`}
                texts={own}
                onChange={(change) => setOwn({ ...own, ...change })}
              />
            )}
          </div>
        );
      })}
    </section>
  );
}
