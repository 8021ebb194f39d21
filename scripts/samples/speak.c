// Speaks one line with espeak-ng and tells when each word and each sound of it comes.
//   speak VOICE RATE PITCH RANGE TEXT SAMPLES_FILE     events on standard output: "word|sound|end MS [NAME]"
#include <espeak-ng/speak_lib.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>

static FILE *samples;

static int take(short *wave, int count, espeak_EVENT *event) {
  if (wave) fwrite(wave, sizeof(short), count, samples);
  for (; event->type != espeakEVENT_LIST_TERMINATED; event++) {
    if (event->type == espeakEVENT_WORD) printf("word %d %d\n", event->audio_position, event->text_position);
    if (event->type == espeakEVENT_PHONEME) printf("sound %d %.8s\n", event->audio_position, event->id.string);
    if (event->type == espeakEVENT_END) printf("end %d\n", event->audio_position);
  }
  return 0;
}

int main(int count, char **args) {
  if (count != 7) return 2;
  int rate = espeak_Initialize(AUDIO_OUTPUT_SYNCHRONOUS, 200, NULL, espeakINITIALIZE_PHONEME_EVENTS);
  if (rate < 0 || espeak_SetVoiceByName(args[1]) != EE_OK) return 1;
  espeak_SetParameter(espeakRATE, atoi(args[2]), 0);
  espeak_SetParameter(espeakPITCH, atoi(args[3]), 0);
  espeak_SetParameter(espeakRANGE, atoi(args[4]), 0);
  espeak_SetSynthCallback(take);
  samples = fopen(args[6], "wb");
  if (!samples) return 1;
  espeak_Synth(args[5], strlen(args[5]) + 1, 0, POS_CHARACTER, 0, espeakCHARS_UTF8, NULL, NULL);
  espeak_Synchronize();
  printf("rate %d\n", rate);
  return fclose(samples);
}
