/**
 * The ffmpeg filters that make any sound stereo. A sound with one channel is played at its full level on both sides, as
 * browsers do. ffmpeg's own conversion makes it 3 dB quieter.
 */
export const IN_STEREO = 'aformat=channel_layouts=mono|stereo,pan=stereo|FL=FL+FC|FR=FR+FC';
