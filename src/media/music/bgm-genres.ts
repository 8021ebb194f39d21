/**
 * Holds the music genres as plain data, pairing an id with a Korean label. The position in the
 * array is the order of the genres, so moving an entry changes that order.
 */
export interface MusicGenre {
  id: string;
  label: string;
}

/** The catalogue lists its genres in this order. */
export const BGM_GENRES: readonly MusicGenre[] = [
  { id: 'lofi', label: '로파이' },
  { id: 'hiphop', label: '힙합' },
  { id: 'acoustic', label: '어쿠스틱' },
  { id: 'vlog', label: '밝은·브이로그' },
  { id: 'pop', label: '신나는 팝' },
  { id: 'electronic', label: '일렉트로닉' },
  { id: 'disco', label: '디스코' },
  { id: 'rock', label: '록' },
  { id: 'emotional', label: '감성' },
  { id: 'ambient', label: '앰비언트' },
  { id: 'cinematic', label: '웅장한' },
  { id: 'tension', label: '긴장감' },
  { id: 'comic', label: '유쾌·코믹' },
  { id: 'retro', label: '레트로' },
];
