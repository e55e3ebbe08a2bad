/*
 * Builds what is needed to retell a film: a text in headed blocks, with people, speech turns,
 * shots and times beside it. One choice steers the path: a record with `stages` and no report
 * markdown is read from its stage results, another from its report and analysis. Voices are
 * matched to faces before people are built, because the match supplies labels and names. Those
 * names then replace the labels in scenes, concept and speech. A record that can't be read or
 * holds nothing to retell gives null.
 */
import { distinct } from '@/common/basics'
import { clock } from '@/common/time'
import { withName } from '../words/values'
import { faceMomentsOf } from './faces'
import { frameSizeOf } from './frame'
import { matchVoices } from './matching'
import { namesForLabels } from './names'
import { referencePeople } from './people/build'
import { peopleFromCaptions } from './people/captions'
import type { RawPerson } from './people/raw'
import { peopleFromScenes } from './people/scenes'
import { sceneFramesOf } from './places'
import { type Loose, listAt, numberAt, readRecord, recordAt, textAt } from './read'
import { readReport } from './report'
import {
  candidateTimesOfAnalysis,
  candidateTimesOfShots,
  referenceShotsFromAnalysis,
  referenceShotsFromStages,
} from './shots'
import { speechTurnsOf } from './turns'
import type { ReferencePerson, ReferenceStory, SpeechTurn } from './types'

/** A heading with what belongs under it; nothing without. */
function block(header: string, items: readonly string[], { inline = false } = {}): string {
  // Blank items go first, so a heading with nothing but blanks under it yields an empty string,
  // which the final join leaves out.
  const lines = items.filter(Boolean)
  return lines.length > 0 ? `${header}${inline ? ' ' : '\n'}${lines.join('\n')}` : ''
}

/**
 * A shot without a caption is skipped but still counts for the fallback number: the third entry is
 * `Shot 3` even if the second had no caption.
 */
const shotLines = (record: Loose): string[] =>
  listAt(record, 'stages.scene.per_shot').flatMap((shot, index) => {
    const [caption, start] = [textAt(shot, 'caption'), numberAt(shot, 'start_s')]
    if (!caption) return []
    return [
      `Shot ${numberAt(shot, 'shot') ?? index + 1}${start === null ? '' : ` (${clock(start)})`}: ${caption}`,
    ]
  })

/** A text in which people are called by their names instead of the analysis' labels. */
function withNames(text: string, people: readonly ReferencePerson[]): string {
  // Known labels must be replaced before the pattern runs. It turns each remaining `Person A` or
  // `Person AB` into `a figure`, and would otherwise erase labels that have a name.
  const named = people.reduce((result, { label, name }) => withName(result, label, name), text)
  return named.replace(/\bPerson [A-Z]{1,2}\b/g, 'a figure')
}

const count = (number: number, one: string) => `${number} ${one}${number === 1 ? '' : 's'}`

/** What can be said of a film that nobody has described. */
function factsLine(record: Loose, seconds: number, shots: number): string {
  const voices = listAt(record, 'stages.speakers.speakers').length
  const language = textAt(record, 'stages.asr.language')
  // A fact that is zero or blank drops out. 42.4 seconds, 12 shots and one voice give `- A video:
  // 42 s, 12 shots, 1 voice.`
  const facts = [
    seconds > 0 && `${Math.round(seconds)} s`,
    shots > 0 && count(shots, 'shot'),
    voices > 0 && count(voices, 'voice'),
    language && `spoken in "${language}"`,
  ].filter(Boolean)
  return facts.length > 0 ? `- A video: ${facts.join(', ')}.` : ''
}

/** The speech with who says it, as far as that is known. */
const whatWasSaid = (
  turns: readonly SpeechTurn[],
  people: readonly ReferencePerson[],
  labelOf: (speaker: string) => string | undefined,
): string[] =>
  turns.map(({ speaker, text }) => {
    // A turn without a speaker stays bare text; a speaker whose label leads to no person is called
    // `Voice` with their id.
    if (!speaker) return text
    const label = labelOf(speaker)
    const person = people.find((one) => one.label === label)
    return `${person?.name ?? `Voice ${speaker}`}: ${text}`
  })

interface StoryOptions {
  /** Whose mouth moved when, from whoever can see it. */
  mouth?: unknown
}

/** What a film tells, from its analysis; null when there is nothing in it to retell. */
export function referenceStoryFromAnalysis(
  value: unknown,
  { mouth = null }: StoryOptions = {},
): ReferenceStory | null {
  const record = readRecord(value)
  if (!record) return null
  const analysis = recordAt(record, 'analysis')
  const durationS = numberAt(analysis, 'duration_s') ?? numberAt(record, 'media.duration_s') ?? 0
  const markdown = textAt(record, 'deep_analysis_markdown', 'analysis.deep_analysis_markdown')
  // Markdown takes precedence: a record that has both it and `stages` is not treated as staged.
  const isStaged = !markdown && 'stages' in record

  const report = readReport(markdown)
  const transcript = isStaged ? textAt(record, 'stages.asr.text') : report.transcript
  const sceneLines = isStaged ? shotLines(record) : report.scenes
  const turns = speechTurnsOf(record, analysis)
  // Any one of the four is enough to go on: a transcript, a scene line, a concept or a turn.
  if (!transcript && sceneLines.length === 0 && !report.concept && turns.length === 0) return null

  const hasScenes = listAt(analysis, 'scenes').length > 0
  // Captions are the source of people only when a staged record has no scenes in its analysis.
  const raw: RawPerson[] = isStaged && !hasScenes ? peopleFromCaptions(record) : peopleFromScenes(analysis)
  // Staged records get no face moments, which also rules out the voice matching below.
  const moments = isStaged ? [] : faceMomentsOf(analysis, frameSizeOf(record, analysis))
  const match =
    moments.length > 0 && turns.some(({ speaker }) => speaker)
      ? matchVoices(turns, moments, analysis, mouth)
      : null
  if (match) {
    // Every matched label needs an entry in `raw` before `referencePeople` reads it, so missing
    // ones are added with blank looks. Those that were heard but not seen are marked as such.
    const heard = new Set(match.heardOnly)
    for (const label of new Set(match.labelOf.values()))
      if (!raw.some((person) => person.label === label))
        raw.push({ label, looks: '', ...(heard.has(label) && { isHeardOnly: true }) })
  }
  const names = match
    ? namesForLabels(turns, moments, (speaker) => match.labelOf.get(speaker)).byLabel
    : new Map<string, string>()
  const people = referencePeople(raw, { analysis, turns, moments, names, shares: match?.shares ?? null })

  const shots = isStaged
    ? referenceShotsFromStages(record, raw)
    : referenceShotsFromAnalysis(analysis, record)
  // The first list with entries is used alone; the two are not merged.
  const engineSpeakers = [
    listAt(analysis, 'audio.speakers.speakers'),
    listAt(record, 'stages.speakers.speakers'),
  ].find((speakers) => speakers.length > 0)
  // The match goes before the face id stored with the speaker. A blank id becomes undefined, so it
  // counts as no label.
  const labelOf = (speaker: string) =>
    match?.labelOf.get(speaker) ??
    (textAt(
      engineSpeakers?.find((one) => textAt(one, 'id') === speaker),
      'face.id',
    ) ||
      undefined)

  // A leading mark in square brackets is cut off: `[00:12] Hello` becomes `Hello`. Lines left
  // blank disappear.
  const plainLines = transcript
    .split('\n')
    .map((line) => line.replace(/^\s*\[[^\]]*\]/, '').trim())
    .filter(Boolean)
  const transcriptLines = isStaged && turns.length > 0 ? turns.map(({ text }) => text) : plainLines
  // One turn with a known speaker is enough for a line per turn; otherwise the transcript becomes
  // a single paragraph.
  const said = turns.some(({ speaker }) => speaker)
    ? whatWasSaid(turns, people, labelOf)
    : [transcriptLines.join(' ')]
  const scenes = sceneLines.map((line) => withNames(line, people))
  // A staged record has no written concept, so counted facts take its place. The number of scene
  // lines stands in when no shot was usable.
  const concept = isStaged
    ? factsLine(record, durationS, shots.length || sceneLines.length)
    : withNames(report.concept, people)
  const onScreen = isStaged
    ? distinct(
        listAt(record, 'stages.ocr.events')
          .sort((a, b) => (numberAt(a, 'start_s') ?? 0) - (numberAt(b, 'start_s') ?? 0))
          .map((event) => textAt(event, 'text')),
      )
    : []
  // Without a report, the reason given by the music gate serves as the sound description, cut at
  // 400 characters.
  const sound = markdown ? report.sound : textAt(analysis, 'audio.music_gate.reason').slice(0, 400)
  // The last scene loses its numbering: `Shot 7 (0:42): She waves.` leaves `She waves.` With no
  // scenes this is blank and the block falls away.
  const ending = scenes.at(-1)?.replace(/^(?:Scene|Shot)\s+\d+\s*(?:[[(][^\])]*[\])])?\s*:\s*/, '') ?? ''

  // In staged shots the `people` count is needed to rank the candidate times and is then stripped
  // from the returned shots.
  return {
    text: [
      block('WHAT IT IS:', [concept]),
      block('WHERE:', [report.place], { inline: true }),
      block('WHAT WAS SAID — context, to understand the plot:', said),
      block(
        'WHO APPEARS (give each the name the reference calls them — see WHAT WAS SAID — and their role):',
        people.map(({ name, looks }) => `- ${name}: ${looks}`.trim()),
      ),
      block('MUSIC AND SOUND (keep the same kind of music and sound):', [sound]),
      block(
        'WHAT HAPPENED, SCENE BY SCENE:',
        scenes.map((line) => `- ${line}`),
      ),
      block('HOW IT ENDED:', [ending], { inline: true }),
      block(
        'WORDS ON SCREEN:',
        onScreen.map((text) => `- ${text}`),
      ),
    ]
      .filter(Boolean)
      .join('\n\n'),
    sceneCount: sceneLines.length || listAt(analysis, 'scenes').length,
    durationS,
    people,
    transcriptChars: transcript.length,
    transcriptLines,
    turns,
    sceneFrames: sceneFramesOf(record),
    candidateTimes: isStaged ? candidateTimesOfShots(shots) : candidateTimesOfAnalysis(analysis),
    shots: isStaged ? shots.map(({ people: _, ...shot }) => shot) : shots,
  }
}
