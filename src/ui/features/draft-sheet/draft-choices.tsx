/*
 * Shows the account, privacy and time fields of the draft sheet. It holds no state: the current
 * values come in as props, and each change goes out through a callback for the parent to store.
 * The controls work with strings, so nulls and numbers are converted on the way in and back again
 * on the way out.
 */
import { PLATFORM_NAMES, PRIVACIES, type Privacy, type SocialAccount } from '#shared/social.ts';
import { FieldRow, Segmented, Select } from '#ui/kit/controls/fields.tsx';
import type { DraftSchedule } from './draft-publish.ts';
import { SHEET } from './ko-sheet.ts';
import styles from './sheet.module.css';

/**
 * Values run from "0" to "23" and are turned back with Number, so they must stay plain digits.
 */
const HOURS = Array.from({ length: 24 }, (_, hour) => ({ value: `${hour}`, label: SHEET.hour(hour) }));
const PER_DAY = [1, 2].map((count) => ({ value: `${count}`, label: SHEET.perDays(count) }));
const PRIVACY_CHOICES = PRIVACIES.map((value) => ({ value, label: SHEET.privacies[value] }));

interface DraftChoicesProps {
  accounts: readonly SocialAccount[];
  /**
   * Null selects the disabled first entry and also locks the privacy field, so an account has to
   * be chosen first.
   */
  account: SocialAccount | null;
  /**
   * Passed to the control as an empty string, which becomes null again when it comes back.
   */
  privacy: Privacy | null;
  schedule: DraftSchedule;
  onAccount(id: string): void;
  onPrivacy(privacy: Privacy | null): void;
  /**
   * Gets a whole new schedule each time: the changed field is laid over a copy, so picking an hour
   * keeps the posts per day.
   */
  onSchedule(schedule: DraftSchedule): void;
}

/** To which account, for whom and when the clips are posted. */
export function DraftChoices(props: DraftChoicesProps) {
  const { accounts, account, privacy, schedule, onAccount, onPrivacy, onSchedule } = props;
  return (
    <>
      <FieldRow label={SHEET.account}>
        <Select
          label={SHEET.account}
          value={account?.id ?? ''}
          choices={[
            { value: '', label: SHEET.noAccount, disabled: true },
            ...accounts.map(({ id, platform, displayName }) => ({
              value: id,
              label: [PLATFORM_NAMES[platform], displayName].filter(Boolean).join(' · '),
            })),
          ]}
          onChange={onAccount}
        />
      </FieldRow>
      <FieldRow label={SHEET.privacy}>
        <Segmented<Privacy | ''>
          label={SHEET.privacy}
          value={privacy ?? ''}
          choices={PRIVACY_CHOICES}
          disabled={!account}
          onChange={(picked) => onPrivacy(picked || null)}
        />
      </FieldRow>
      <FieldRow label={SHEET.time}>
        <div className={styles.time}>
          <Select
            label={SHEET.time}
            value={`${schedule.hour}`}
            choices={HOURS}
            onChange={(hour) => onSchedule({ ...schedule, hour: Number(hour) })}
          />
          <Select
            label={SHEET.perDay}
            value={`${schedule.perDay}`}
            choices={PER_DAY}
            onChange={(count) => onSchedule({ ...schedule, perDay: count === '2' ? 2 : 1 })}
          />
        </div>
      </FieldRow>
    </>
  );
}
