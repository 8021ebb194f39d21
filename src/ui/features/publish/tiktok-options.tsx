import type { CreatorState, TikTokOptions, TikTokPrivacy } from '#channel/publish/rules/tiktok-review.ts';
import { PLATFORM_NAMES } from '#shared/social.ts';
import { POSTS } from '#ui/features/posts/ko-posts.ts';
import { ToneLine } from '#ui/features/posts/post-parts.tsx';
import { Button } from '#ui/kit/controls/button.tsx';
import { FieldRow, Select } from '#ui/kit/controls/fields.tsx';
import { Check } from '#ui/kit/controls/form.tsx';
import { changeForm } from './form-actions.ts';
import { BLOCKS, TIKTOK } from './ko-publish.ts';
import styles from './publish.module.css';
import { changeSet, type PublishSet } from './publish-store.ts';

interface ReviewProps {
  set: PublishSet;
  state: CreatorState | null;
  onRetry(): void;
}

export function TikTokReview({ set: { form, disclose }, state, onRetry }: ReviewProps) {
  const options = form.tiktok;
  const change = (changed: TikTokOptions) => changeForm({ tiktok: { ...options, ...changed } });
  const check = (name: Exclude<keyof TikTokOptions, 'tiktokPrivacy'>) => (
    <Check checked={options[name] === true} onChange={(isOn) => change({ [name]: isOn })}>
      {TIKTOK[name]}
    </Check>
  );
  const setDisclose = (isOn: boolean) => {
    changeSet({ disclose: isOn });
    change({ brandOrganic: undefined, brandedContent: undefined });
  };
  const info = state?.kind === 'ok' && !options.tiktokInbox ? state.info : null;
  return (
    <section className={styles.card}>
      <h3>{PLATFORM_NAMES.tiktok}</h3>
      {state?.kind === 'loading' && <ToneLine tone="busy">{BLOCKS['tiktok-loading']}</ToneLine>}
      {state?.kind === 'failed' && (
        <div className={styles.line}>
          <ToneLine tone="fail">{TIKTOK.failed}</ToneLine>
          <Button onClick={onRetry}>{POSTS.retry}</Button>
        </div>
      )}
      {info && (
        <>
          <FieldRow label={TIKTOK.privacy}>
            <Select<TikTokPrivacy | ''>
              label={TIKTOK.privacy}
              value={options.tiktokPrivacy ?? ''}
              choices={[
                { value: '', label: TIKTOK.unchosen, disabled: true },
                ...info.privacyOptions.map((value) => ({ value, label: TIKTOK.privacies[value] })),
              ]}
              onChange={(level) => change({ tiktokPrivacy: level || undefined })}
            />
          </FieldRow>
          <div className={styles.checks}>
            {!info.commentDisabled && check('allowComment')}
            {!info.duetDisabled && check('allowDuet')}
            {!info.stitchDisabled && check('allowStitch')}
          </div>
          <div className={styles.checks}>
            <Check checked={disclose} onChange={setDisclose}>
              {TIKTOK.disclose}
            </Check>
            {disclose && check('brandOrganic')}
            {disclose && check('brandedContent')}
          </div>
        </>
      )}
      {check('tiktokInbox')}
    </section>
  );
}
