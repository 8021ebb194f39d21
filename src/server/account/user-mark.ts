import { createHash } from 'node:crypto';

/** Tells the users of this computer apart in its files, without their ids. */
export const userMark = (user: string) => createHash('sha256').update(user).digest('base64url').slice(0, 8);
