/*
 * Tells in sentences what a clip shows and says as a whole, and what a viewer meets in its first
 * two seconds. Both texts draw on the same captions, on-screen writing and speech segments, and
 * both separate "nothing was found" from "nobody looked" by asking whether the stage covered that
 * time. Guesses about activity pass a confidence limit first, and the shot breakdown applies the
 * same limit through the function shared from here.
 */
import type { AnalysisStages } from '@/common/analysis'
import { firstSentence, lowerInitial, sceneCaptions } from '../../measures/captions'
import { wasLookedAt } from '../../measures/coverage'
import { isHeard, speechSegments } from '../../measures/speech'
import { objectPresenceRows } from '../../measures/things'
import { shownForms } from '../../measures/writing'
import { bullets, clock, count, measured, moving, quoted } from '../forms'
import type { ProseInputs } from '../inputs'
import { beatTimes } from './heard'

/** A weaker guess of what somebody does says nothing. */
const SURE_ACTION = 0.15

type Action = NonNullable<NonNullable<AnalysisStages['action']>['per_shot']>[number]

/**
 * Reads the first entry only, so the list has to arrive with its strongest guess in front. The
 * second list is used when the first is absent, not when it is empty. A confidence of exactly 0.15
 * still counts, and an entry without one counts as 0.
 */
export function actionOf(entry: Action | null | undefined): string | undefined {
  const [first] = entry?.labels ?? entry?.top ?? []
  return (first?.confidence ?? 0) >= SURE_ACTION ? first?.label : undefined
}

/**
 * Events without text are dropped here, so the code below can quote what remains without checking
 * again.
 */
const written = (ocr: AnalysisStages['ocr'] | null) =>
  (ocr?.events ?? []).flatMap(({ text, start_s, end_s }) => (text ? [{ text, start_s, end_s }] : []))

const sentenceOf = (caption: string) => lowerInitial(firstSentence(caption))

export function concept({ record, ocr, asr, action, media, scene }: ProseInputs['concept']): string {
  const shown = shownForms(record)
  const captions = sceneCaptions(scene)
  const [opening, closing] = [captions[0], captions.at(-1)]
  // With one caption the opening and the closing are the same entry, so no change is told. When
  // there is a closing caption there is also an opening one, which is why the assertion holds.
  const isChanging = closing && firstSentence(closing.caption) !== firstSentence(opening!.caption)
  const things = objectPresenceRows(record, 4).rows.map(({ label }) => label)
  // Duplicates are removed after each text has been brought into its shown form, so two readings
  // that are shown alike appear once.
  const texts = [
    ...new Set(
      (ocr?.unique_text ?? []).flatMap((one) => {
        const text = typeof one === 'string' ? one : one.text
        return text ? [shown(text)] : []
      }),
    ),
  ]
  const length = media.duration_s ?? 0
  // In a clip of 10 seconds, writing from 1 to 9 lasts 8 seconds and just counts as standing.
  // Without a known duration nothing does, and every event is told as passing.
  const lasts = ({ start_s = 0, end_s = 0 }) => length > 0 && end_s - start_s >= 0.8 * length
  const events = written(ocr)
  const standing = events.filter(lasts)
  const passing = events.filter((event) => !lasts(event))
  const spoken = speechSegments(record)
  // An action that repeats over several shots is named once, at its first place.
  const actions = [...new Set((action?.per_shot ?? []).flatMap((entry) => actionOf(entry) ?? []))]
  return bullets([
    opening && `The picture shows ${sentenceOf(opening.caption)}`,
    isChanging && `By ${clock(closing.start_s)} it shows ${sentenceOf(closing.caption)}`,
    things.length > 0 && `${opening ? 'Boxes in the frame are' : 'The frame holds'} ${things.join(', ')}.`,
    texts.length > 0
      ? `The writing on screen reads ${quoted(texts.slice(0, 4))}.`
      : wasLookedAt(record, 'ocr')
        ? 'No writing was read on screen.'
        : 'Writing on screen was not measured.',
    standing.length > 0 &&
      `${count(standing.length, 'piece')} of it holds for the whole ${measured(length, 1)} seconds: ${quoted(standing.slice(0, 3).map(({ text }) => shown(text)))}.`,
    passing.length > 0 &&
      `${standing.length > 0 ? 'The rest' : 'Each piece'} arrives and leaves: ${passing
        .slice(0, 3)
        .map(({ text, start_s }) => `"${shown(text)}" at ${clock(start_s)}`)
        .join(', ')}.`,
    spoken.length > 0
      ? `There are ${count(spoken.length, 'spoken segment')}${asr?.language ? ` in ${asr.language}` : ''}, the first at ${clock(spoken[0]!.start)}.`
      : isHeard(record)
        ? 'Nothing is said anywhere in this video.'
        : 'Whether anything is said was not measured.',
    actions.length > 0
      ? `The activity on screen reads as ${actions.slice(0, 3).join(', ')}, at low confidence.`
      : 'What the subject is doing is not established.',
    texts.length + spoken.length + actions.length + captions.length === 0 &&
      (wasLookedAt(record, 'ocr') && isHeard(record)
        ? 'There is no writing, no speech, no confident action label and no picture description, so the subject of the clip is not established.'
        : 'Nothing more was measured, so the subject of the clip is not established.'),
  ])
}

/** What somebody sees who has just begun to watch. */
const OPENING_S = 2

function firstWords({ record }: ProseInputs['hook']): string {
  const spoken = speechSegments(record)
  const [first] = spoken
  // Speech that starts at exactly two seconds is no longer part of the opening.
  const early = spoken.find(({ start }) => start < OPENING_S)
  if (!early) {
    // Silence may be claimed only for time that was listened to, here from the start up to the
    // first known speech. If that stretch was not covered, the answer is that it was not measured.
    if (!isHeard(record, 0, first?.start)) return 'Whether anything is said over it was not measured.'
    return first ? `Nothing is said until ${clock(first.start)}.` : 'Nothing is said over it.'
  }
  // Quotes at most the first twelve words and leaves the rest of the segment out.
  const words = early.text.split(/\s+/).slice(0, 12).join(' ')
  return `The first thing said is "${words}" at ${clock(early.start)}.`
}

export function hook(input: ProseInputs['hook']): string {
  const { record, shots, ocr, flow, scene } = input
  const [shot] = shots
  if (!shot) return ''
  const { start_s: start = 0, end_s: end = 0, index = 1 } = shot
  // The reading is found by shot number and not by position, because the per-shot list need not
  // begin with the first shot.
  const motion = moving(flow?.per_shot?.find((one) => one.shot === index)?.camera_motion, shot.camera_motion)
  const caption = sceneCaptions(scene).find((one) => one.shot === index)?.caption
  const shown = shownForms(record)
  // An event without a start time gets 99, which lies past the opening, so it is not claimed to be
  // there from the first frames.
  const texts = written(ocr)
    .filter(({ start_s = 99 }) => start_s < OPENING_S)
    .slice(0, 2)
    .map(({ text, start_s }) => `"${shown(text)}" from ${clock(start_s)}`)
  // With no beats the value is 0, which fails the comparison below, so nothing is said about music
  // that has none.
  const [beat = 0] = beatTimes(input.music?.beats)
  return bullets([
    `The opening shot runs ${clock(start)} to ${clock(end)}, ${measured(end - start)}s${motion ? `, camera ${motion}` : ''}.`,
    caption && `The opening frame shows ${sentenceOf(caption)}`,
    texts.length > 0
      ? `Writing is on screen from the first frames: ${texts.join(', ')}.`
      : wasLookedAt(record, 'ocr', 0, OPENING_S)
        ? 'No writing appears in the first two seconds.'
        : 'Writing in the first two seconds was not measured.',
    firstWords(input),
    beat > OPENING_S && `The first beat is not until ${measured(beat)}s, so the open is not cut to music.`,
    'What the opening is for was not measured. Which shot comes first, what is on it and what is said over it are; why that works is not.',
  ])
}
