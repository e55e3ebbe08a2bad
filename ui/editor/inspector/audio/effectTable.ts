/*
 * Describes as plain data which sound effects the panel offers and which controls each one has.
 * Small builders fill in the ranges and units that recur, so a row in EFFECTS states just what is
 * its own. AUDIO_EFFECTS then turns that record into a list in which an entry's key has become its
 * id. No sound is processed and no project state is touched here.
 */
import type { AudioEffectId } from '@/common/audio'
import { choicesOf } from '@/ui/shell/kit'

interface NumberParam {
  /**
   * Name of the value within the effect's stored settings: the control with `compression` under
   * voiceEnhance sets `voiceEnhance.compression`. Renaming it would part the control from what
   * projects have stored.
   */
  key: string
  label: string
  min: number
  max: number
  /**
   * Left out by `percent` and by the compressor's threshold, so whoever reads it has to cope with
   * undefined.
   */
  step?: number
  /**
   * Brings its own spacing: '%' and ':1' stand close to the number, ' dB' and ' s' do not.
   */
  unit?: string
  /** What the effect has when it is first touched; it changes nothing by itself. */
  neutral: number
}

interface ChoiceParam {
  key: string
  label: string
  options: { value: string; label: string }[]
  /**
   * Has to be the `value` of one of the options, which the type does not check.
   */
  neutral: string
}

/**
 * There is no tag to tell the two apart; `options` exists in a choice alone, `min` and `max` in a
 * number alone.
 */
export type AudioEffectParam = NumberParam | ChoiceParam

interface Row {
  title: string
  icon: string
  /** Further ones by which people look for it. */
  words: string
  params: readonly AudioEffectParam[]
}

export type AudioEffectEntry = Row & { id: AudioEffectId }

/**
 * A neutral other than 0 suits a value that merely shapes another one: the reverb's roomSize
 * starts at 50 beside an amount of 0.
 */
const percent = (key: string, label: string, neutral = 0): NumberParam => ({
  key,
  label,
  min: 0,
  max: 100,
  unit: '%',
  neutral,
})

const decibels = (key: string, label: string): NumberParam => ({
  key,
  label,
  min: -12,
  max: 12,
  step: 0.5,
  unit: ' dB',
  neutral: 0,
})

const effect = (title: string, icon: string, words: string, params: readonly AudioEffectParam[]): Row => ({
  title,
  icon,
  words,
  params,
})

/** The sound effects that people can set, as the panel shows them; the equaliser has a section of its own. */
const EFFECTS: Record<Exclude<AudioEffectId, 'parametricEQ' | 'autoLevel'>, Row> = {
  denoise: effect('Rauschen entfernen', 'noise_control_off', 'denoise', [
    percent('strength', 'Stärke'),
    percent('sensitivity', 'Empfindlichkeit', 50),
  ]),
  voiceIsolate: effect('Stimme isolieren', 'record_voice_over', '', [percent('strength', 'Stärke')]),
  voiceEnhance: effect('Stimme verbessern', 'mic', 'sprache deesser', [
    percent('warmth', 'Wärme'),
    percent('presence', 'Präsenz'),
    percent('deEsser', 'Zischlaute mindern'),
    percent('compression', 'Kompression'),
    percent('noiseGate', 'Rauschsperre'),
  ]),
  bassTreble: effect('Bass und Höhen', 'tune', '', [decibels('bass', 'Bass'), decibels('treble', 'Höhen')]),
  compressor: effect('Kompressor', 'compress', '', [
    { key: 'ratio', label: 'Verhältnis', min: 1, max: 20, step: 0.5, unit: ':1', neutral: 1 },
    { key: 'threshold', label: 'Schwelle', min: -60, max: 0, unit: ' dB', neutral: -24 },
    { key: 'attack', label: 'Ansprechen', min: 0, max: 0.2, step: 0.001, unit: ' s', neutral: 0.003 },
    { key: 'release', label: 'Abklingen', min: 0.01, max: 1, step: 0.01, unit: ' s', neutral: 0.25 },
  ]),
  reverb: effect('Hall', 'spatial_audio', 'reverb', [
    percent('amount', 'Anteil'),
    { key: 'decay', label: 'Nachhall', min: 0.1, max: 10, step: 0.1, unit: ' s', neutral: 2 },
    percent('roomSize', 'Raumgröße', 50),
  ]),
  delay: effect('Echo', 'repeat', 'delay', [
    percent('amount', 'Anteil'),
    { key: 'delayTime', label: 'Abstand', min: 0.01, max: 2, step: 0.01, unit: ' s', neutral: 0.3 },
    percent('feedback', 'Wiederholung', 30),
  ]),
  distortion: effect('Sättigung', 'bolt', 'verzerrung distortion', [
    percent('drive', 'Stärke'),
    percent('mix', 'Anteil', 100),
  ]),
  pitchShift: effect('Tonhöhe', 'music_note', 'pitch', [
    { key: 'semitones', label: 'Halbtöne', min: -12, max: 12, step: 1, neutral: 0 },
  ]),
  channelFill: effect('Kanäle', 'headphones', 'mono stereo', [
    {
      key: 'mode',
      label: 'Ausgabe',
      neutral: 'stereo',
      options: choicesOf({
        stereo: 'Stereo',
        'mono-left': 'Links auf beide',
        'mono-right': 'Rechts auf beide',
        'mono-mix': 'Beide gemischt',
        swap: 'Seiten getauscht',
      }),
    },
  ]),
}

/**
 * Object.entries keeps the order in which EFFECTS is written, so moving a row there moves it in
 * this list. It also widens the keys to string, hence the cast.
 */
export const AUDIO_EFFECTS: readonly AudioEffectEntry[] = Object.entries(EFFECTS).map(([id, entry]) => ({
  id: id as AudioEffectId,
  ...entry,
}))

/** Middle frequencies of the equaliser's bands. */
export const EQ_BANDS = [
  { frequency: 60, label: '60 Hz' },
  { frequency: 250, label: '250 Hz' },
  { frequency: 1000, label: '1 kHz' },
  { frequency: 4000, label: '4 kHz' },
  { frequency: 12_000, label: '12 kHz' },
]
