/**
 * The ffmpeg filters that make any sound stereo, as loud as browsers play it. Left to itself, ffmpeg makes a sound with one
 * channel 3 dB quieter, and surround sound, whose voices lie in the centre, up to 8 dB. Decimal samples keep their
 * level while channels are added, which newer versions must be told. What gets too loud by that is limited; other sounds
 * stay unchanged.
 */
export const IN_STEREO =
  'aresample=rematrix_maxval=1000,aformat=sample_fmts=fltp:channel_layouts=mono|stereo,pan=stereo|FL=FL+FC|FR=FR+FC,alimiter=limit=1:level=0:latency=1';
