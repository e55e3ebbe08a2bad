import { languageName } from '@/common/speech'
import { spineDigest, spineFor, type VideoForm, videoFormFor, videoTypeFor, writingVoiceFor } from '../kinds'
import type { Outline } from '../outline'
import type { Entity, ScriptBrief } from '../records'
import type { OutlineRow } from '../words/sceneRows'
import type { WordBudget } from './budget'

export const formOf = ({ videoTypeId, ratioId, referenceRhythm }: ScriptBrief): VideoForm =>
  videoFormFor(videoTypeId, { ratioId, rhythm: referenceRhythm })

function whoSpeaks({ shots, speaker, address }: VideoForm): string {
  if (shots.closesWithCreator)
    return `WHO SPEAKS: a creator talking to the camera at arm's length, phone-style, in the FIRST PERSON ("I", "my"), to ONE viewer as "you", unpolished and quick. The first sentence is the HOOK: twelve words or fewer, said with the product held up to the lens (a question, a claim, or "I tried … and"). The product is NAMED in the first two sentences. The last sentence is the call to action, with the name, said to the viewer.`
  if (speaker === 'protagonist')
    return `WHO SPEAKS: the person the video follows says every word ON CAMERA, in the FIRST PERSON ("I", "my", "we"), to the viewer, as they film themselves. They never name themselves or speak of themselves as he or she. The first sentence is the hook: what today is, where we are, why the viewer should stay ("Today I'm…", "Come with me…"). The last sentence is their closing thought to the viewer.`
  return address === 'viewer'
    ? 'WHO SPEAKS: an off-screen voice speaking to ONE viewer as "you".'
    : 'WHO SPEAKS: an off-screen narrator. Never "I".'
}

export function proseSystemPrompt(brief: ScriptBrief): string {
  const { id, role } = videoTypeFor(brief.videoTypeId)
  const { voice, shape, rules } = writingVoiceFor(id, brief.language)
  return [
    role,
    `Write in ${languageName(brief.language)}.`,
    '',
    'You are writing the NARRATION: the words a voice will speak over the pictures, as one continuous piece of writing, the way a professional writer of such scripts would. Not a list of facts. Not bullet points. Not JSON. Just the script.',
    '',
    `${whoSpeaks(formOf(brief))} Where the order says who tells it, or in which person, that goes first.`,
    `VOICE: ${voice}`,
    `SHAPE: ${shape}`,
    `RULES: ${rules}`,
    '',
    'FORMAT: plain text only. One paragraph per scene, paragraphs separated by a blank line. No headings, no scene numbers, no stage directions, no speaker labels, no quotation marks around the whole. Nothing but the words to be spoken.',
  ].join('\n')
}

function paragraphJob({ covers }: OutlineRow, index: number, count: number): string {
  if (covers?.trim()) return `this paragraph delivers "${covers.trim()}"`
  if (index === 0) return 'this paragraph opens: it earns the question and makes the viewer want the answer'
  if (index === count - 1)
    return 'this paragraph closes: it answers the question again, now that it can be understood'
  return 'this paragraph carries the argument one step further than the one before it'
}

const FLOW_RULE =
  'ONE ARGUMENT, NOT A LIST. The whole script is one line of thought, followed from the first sentence to the last. Every sentence follows from the one before it: because of it, in spite of it, as an example of it, as what it leads to. A sentence that merely adds another fact is a sentence to cut. Each paragraph starts where the previous one ended and ends by opening the next, so that no two paragraphs could be swapped.'

/** Who tells a story argues nothing; one thing still leads to the next. */
const THREAD_RULE =
  'ONE THREAD. Everything happens because of what happened before it, or in spite of it. A sentence that could be moved elsewhere is a sentence to cut. Each paragraph ends where something is still open.'

const TELLS = new Set(['story', 'vlog', 'advert', 'travel', 'naturedoc'])

/** Whoever writes the words has to know it: prices, dates, names and a tone of voice stand nowhere else. */
export const orderText = ({ prompt }: Pick<ScriptBrief, 'prompt'>): string =>
  prompt.trim()
    ? `THE ORDER, word for word — what it says of names, prices, dates, of how to speak, and of words to be said exactly so, holds; directions for the pictures are no words to be spoken:\n${prompt.trim()}`
    : ''

export interface Draft {
  previous?: string
  faults?: readonly string[]
}

export interface ProseRequest extends Draft {
  brief: ScriptBrief
  outline: Outline
  entities: readonly Entity[]
  budget: WordBudget
  maxWords: number
  /** The story so far, the project's details, a reference and other facts. */
  series?: string
}

export function proseUserPrompt(request: ProseRequest): string {
  const { brief, outline, entities, budget, maxWords, series, previous = '', faults = [] } = request
  const { title, logline, spine, rows } = outline
  const names = entities.map(({ name, kind }) => `${name} (${kind})`).join(', ')
  return [
    `TITLE: ${title || brief.prompt}`,
    logline ? `IN ONE LINE: ${logline}` : '',
    orderText(brief),
    '',
    spineDigest(spineFor(brief.videoTypeId, { episodeNo: brief.episodeNo }), spine),
    '',
    `THE ${rows.length} SCENES, in order — one paragraph each, and each with a job:`,
    ...rows.map(
      (row, index) =>
        `${index + 1}. ${row.title ?? ''} — ${row.beat ?? ''}${row.outcome ? ` Afterwards: ${row.outcome}` : ''} [${paragraphJob(row, index, rows.length)}]`,
    ),
    '',
    TELLS.has(videoTypeFor(brief.videoTypeId).id) ? THREAD_RULE : FLOW_RULE,
    '',
    ...(series
      ? [
          `WHAT IS KNOWN — take facts, names and numbers from here and from the order, and none from elsewhere:\n${series}`,
          '',
        ]
      : []),
    names ? `Things and people that will be shown, so name them by these names: ${names}` : '',
    '',
    `LENGTH: ${budget.words} words in total, and no more — that is exactly a ${brief.targetSeconds}-second video spoken aloud, and a longer script will be cut. Around ${budget.sentences} sentences; a sentence may be as long as its thought needs, up to ${maxWords} words, because a listener has to follow it spoken aloud.`,
    'Write the whole thing. Do not summarise; do not stop early; do not run long.',
    ...(faults.length > 0
      ? [
          '',
          'YOUR PREVIOUS DRAFT was:',
          '---',
          previous,
          '---',
          'It has these faults. Rewrite the whole script so that none of them remain:',
          ...faults.map((fault) => `- ${fault}`),
        ]
      : []),
  ].join('\n')
}
