/*
 * Holds the questions put to the models about things in a film, and the shapes that travel between
 * the steps. One question describes a single frame, one merges the notes of all frames, one asks
 * what a thing could be, and one lets a model that sees choose among lettered candidates. The
 * field names in the JSON they ask for are the ones that the readers of the answers look up, so
 * both sides have to change together.
 */
import type { ReferenceItem } from '@/making/script'

/** What one picture of a film shows. */
export interface SeenThings {
  /**
   * Seconds into the film; the sampled frame of the same moment carries the same number.
   */
  t: number
  items: ReferenceItem[]
}

/** What a thing may be, and how a picture would tell. */
export interface ItemCandidate {
  name: string
  role?: string
  what?: string
  usedBy?: string
  /**
   * What a picture would show if this is the right candidate; it is passed on to the model that
   * chooses.
   */
  tell?: string
}

/**
 * What a search brought for one name. The judge compares that name with later candidates to avoid
 * asking twice.
 */
export interface Note {
  about: string
  text: string
}

/**
 * Parts that do not apply are given as false or an empty string and vanish here without leaving a
 * blank line.
 */
const joined = (lines: readonly (string | false | '')[]) => lines.filter(Boolean).join('\n')

const about = (context: string) => context && `What the video is about: ${context}`

/**
 * Asks about one frame. The roles named here must be known to the reader of the answer, which
 * turns an unknown one into "other".
 */
export const itemsQuestion = (context = ''): string =>
  joined([
    'Look at picture 1, a frame of a video.',
    about(context),
    'List EVERY large or important object that is not a person and not a piece of clothing: furniture (thrones, chairs, tables, desks), machines, screens, banners, statues, vehicles, props in hands, and objects that are only partly visible behind or beside people.',
    'For a partly hidden object, reason from what is visible (its shape, height, armrests, backrest, its position behind a seated person) to what it most likely is.',
    'Answer as strict JSON: {"items": [{"name": "<specific name>", "what": "<what it is for>", "role": "furniture|held|worn|room|vehicle|screen|other", "where": "<where in the frame and in the room>", "usedBy": "<who uses it and how, empty if nobody>", "look": "<materials, colours, shape, size>", "clues": "<what tells it>", "confidence": <0..1>}]}',
    'Answer with the JSON object only.',
  ])

/**
 * Here the model sees no pictures, just the notes with their times. It is asked to return the
 * times as views, which later lead back to the frames, and to say whether a thing touches a
 * person, which makes it suspect.
 */
export const itemMergePrompt = (seen: readonly SeenThings[], context = '') => ({
  system: 'You keep the property list of a film. Answer as strict JSON only.',
  user: joined([
    about(context),
    'Somebody looked at single frames of one video and noted the things in each. The same thing often has another name in another frame, and a half-hidden thing is easily taken for something else.',
    ...seen.map(({ t, items }) => `At ${t.toFixed(1)} s: ${JSON.stringify(items)}`),
    'Give every REAL thing of the video exactly once, under the name that fits all frames. Leave out people and clothes.',
    'Answer as JSON: {"items": [{"name", "what", "role": "furniture|held|worn|room|vehicle|screen|other", "where", "usedBy", "look", "confidence": 0..1, "touchesPerson": true when it seems to be part of a body or fixed to one, "views": [seconds of all frames that show it]}]}',
  ]),
})

type Noted = Pick<ReferenceItem, 'name' | 'what' | 'role' | 'where' | 'usedBy' | 'look'>

/**
 * Six fields of the thing are written out for the model; its confidence, views and earlier checks
 * stay behind. In the first round there are no notes, and the line that announces research drops
 * out.
 */
export function itemCandidatesPrompt(
  { name, what, role, where, usedBy, look }: Noted,
  context = '',
  notes: readonly Note[] = [],
) {
  return {
    system:
      'You are a props master on a real film set. You are told what somebody noted about an object in a frame, and you list what it REALISTICALLY is. Answer as strict JSON only.',
    user: joined([
      about(context),
      `The object as first noted: ${JSON.stringify({ name, what, role, where, usedBy, look })}`,
      notes.length > 0 && 'Research so far:',
      ...notes.map((note) => `- ${note.about}: ${note.text}`),
      'List every realistic thing it could be, the first reading included.',
      'Think of how a real film set builds things: people do not have machines grown into their backs; something large behind a person is usually the back of a seat, furniture or the room.',
      'Think of the famous props, furniture and places of the series or film that the video parodies.',
      'For each, say how to tell it apart in a picture.',
      'Answer as JSON: {"candidates": [{"name", "role", "what", "usedBy", "tell": "<what a picture would show if it is this>"}]}',
    ]),
  }
}

/**
 * 0 gives A and 1 gives B. The judge uses the same function to read scores and choice, so letters
 * and order of the candidates must not change between question and answer.
 */
export const letterOf = (index: number): string => String.fromCharCode(65 + index)

/**
 * A candidate reads like "B. high chair back — he sits on it (you would see: it stays put)", and
 * the parts that are empty fall away with their punctuation.
 */
export const itemChoiceQuestion = (
  { name, where }: Pick<ReferenceItem, 'name' | 'where'>,
  candidates: readonly ItemCandidate[],
  context = '',
): string =>
  joined([
    `These pictures are frames of one video${context && ` (${context})`}. An object in them was first noted as "${name}"${where && ` (${where})`}. Which of these is it most likely?`,
    ...candidates.map((one, index) => {
      const used = one.usedBy ? ` — ${one.usedBy}` : ''
      const tell = one.tell ? ` (you would see: ${one.tell})` : ''
      return `${letterOf(index)}. ${one.name}${used}${tell}`
    }),
    'Judge each candidate against ALL pictures: its size, where it ends, whether it reaches the floor or above heads, whether it moves with a person or stays put, whether a real person could wear or hold it.',
    'Answer as strict JSON: {"scores": {"A": <0..1>, "B": <0..1>, …}, "choice": "<letter>", "look": "<materials, colours, shape, size>", "reasoning": "<short>"}',
  ])
