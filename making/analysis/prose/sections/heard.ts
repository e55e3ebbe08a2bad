/*
 * Writes the transcript, one line for each segment that has words, and the section on sound, with
 * labelled lines for the values that are there. Both return an empty string when their stage is
 * missing; the report turns that into "Not measured." for the transcript and into no section at
 * all for the sound.
 */
import { isHeard, wordGaps } from '../../measures/speech'
import { clock, count, groups, kept, labelled, measured } from '../forms'
import type { ProseInputs } from '../inputs'

export function transcript({ asr }: ProseInputs['transcript']): string {
  if (!asr) return ''
  const lines = (asr.segments ?? []).flatMap(({ start, start_s, text }) => {
    const words = text?.trim()
    return words ? [`[${clock(start_s ?? start, 2)}] ${words}`] : []
  })
  // The stage ran and found no words, so this has to be a text of its own: an empty string would
  // be reported as not measured.
  return lines.join('\n') || 'No spoken dialogue.'
}

/** A slower beat is none that anybody would cut to. */
const SLOWEST_BPM = 50
/**
 * The most beats or hits that are listed by their times; the number of beats tracked is still that
 * of the whole list.
 */
const FIRST = 8

const times = (seconds: readonly (number | undefined)[]) =>
  seconds
    .slice(0, FIRST)
    .map((time) => `${measured(time)}s`)
    .join(', ')

/**
 * Beats come as plain seconds or as objects with a time. The default covers a missing list only;
 * another value without map throws, and built turns that into the text of the section.
 */
export const beatTimes = (beats: readonly (number | { time?: number })[] = []) =>
  beats.map((beat) => (typeof beat === 'number' ? beat : beat.time))

export function music({ music: heard, asr, media, record }: ProseInputs['music']): string {
  if (!heard) return ''
  const { tempo_bpm: tempo = 0, onsets = [], time_signature, key, onset_density: density } = heard
  const beats = beatTimes(heard.beats)
  // A missing tempo is 0 and fails here too, which also withholds the beats.
  const hasTempo = tempo >= SLOWEST_BPM
  // Adds up the pauses: gaps from 2 to 3 and 7 to 9 give 3 seconds. Where no words were counted
  // wordGaps is empty, and the line on silence is left out.
  const silence = wordGaps(record).reduce((sum, { start, end }) => sum + end - start, 0)
  const speaking = asr?.speaking_s
  // The type is tested and not the truth of the value, since a level of 0 dB is a real reading.
  const loudness = kept([
    typeof heard.rms_mean_db === 'number' && `${measured(heard.rms_mean_db, 1)} dBFS mean`,
    typeof heard.rms_peak_db === 'number' && `${measured(heard.rms_peak_db, 1)} dBFS peak`,
  ]).join(', ')
  // Cuts a remark in brackets off the end: "4/4 (assumed)" becomes "4/4".
  const metre = time_signature?.replace(/\s*\([^)]*\)\s*$/, '')
  const sections = heard.sections?.length ?? 0
  // The closing sentence sets speech against the whole clip, so it needs a duration, some speech
  // and a record that was listened to throughout. A single section is no division and goes
  // unmentioned.
  return groups(
    [
      'Whether any of this is music rather than speech or room tone was not measured. A tempo is reported for speech alone just as readily as for a track.',
    ],
    [
      typeof speaking === 'number' && labelled('speech', `${measured(speaking, 1)}s`),
      silence > 0 && labelled('silence', `${measured(silence, 1)}s`),
      labelled(
        'tempo',
        hasTempo
          ? `${measured(tempo, 0)} BPM${beats.length > 0 ? `, ${beats.length} beats tracked` : ''}`
          : 'not measured (no beat grid was tracked on this audio)',
      ),
      hasTempo && beats.length > 0 && labelled('first beats', times(beats)),
      onsets.length > 0 && labelled('hits', times(onsets)),
      metre && labelled('metre', metre),
      key && labelled('key', key),
      typeof density === 'number' && labelled('density', `${measured(density)} onsets per second`),
      loudness && labelled('loudness', loudness),
    ],
    [
      kept([
        heard.downbeats_assumed && 'Downbeats are inferred as every fourth beat, not detected.',
        sections > 1 && `The track divides into ${count(sections, 'section')}.`,
        typeof media.duration_s === 'number' &&
          Boolean(speaking) &&
          isHeard(record) &&
          `Speech covers ${measured(speaking, 1)}s of the ${measured(media.duration_s, 1)}s clip.`,
      ]).join(' '),
    ],
  )
}
