/*
 * Decides which readings of a thing need a second look, and gives them one. In each round a text
 * model lists what the thing could be, the model that sees scores these candidates against the
 * pictures, and the winner becomes the reading for the next round. Between rounds the strongest
 * open candidates are looked up, and the notes feed the next list. It ends when the result is
 * clear, comes up again, or leaves nothing new to look up.
 */
import { isRecord, recordIn, recordsIn, textIn } from '@/common/basics'
import { type FetchBytes, searchWeb, searchWikipedia } from '@/making/lookup'
import { unlessStopped } from '@/making/model'
import type { ReferenceItem } from '@/making/script'
import type { VisionServices } from '../../deps'
import type { AskJson } from '../../transport'
import {
  type ItemCandidate,
  itemCandidatesPrompt,
  itemChoiceQuestion,
  letterOf,
  type Note,
} from './questions'
import { askAboutPictures, roleIn } from './seen'

/**
 * Below this a reading is doubtful, and a choice must reach it to end the rounds.
 */
const SURE = 0.75
/**
 * By so much a sure choice must also lead the second best score.
 */
const CLEARLY = 0.3
/** A model that always thinks of something new must end too. */
const MOST_ROUNDS = 5

/**
 * Whole words that hint at something joined to a body or hidden behind it. Ordinary seats match as
 * well, as in "he sits on it", and are then judged again.
 */
const ODD_WORDS =
  /\b(?:back|behind|shoulders?|attached|integrated|grown|fused|exoskeleton|wings?|harness|strapped|sits?|seated|leans?|mounted on (?:him|her|them))\b/i

type Read = Pick<ReferenceItem, 'name' | 'what' | 'where' | 'usedBy' | 'role' | 'touchesPerson'>

/** Whether it reads like something that nobody would build: mostly the back of a chair. */
export const isSuspectItem = ({ role, touchesPerson, usedBy, where, what, name }: Read): boolean =>
  role === 'worn' ||
  role === 'other' ||
  Boolean(touchesPerson) ||
  ODD_WORDS.test([usedBy, where, what, name].join(' '))

export const isDoubtful = (item: ReferenceItem): boolean => item.confidence < SURE || isSuspectItem(item)

interface Judges {
  ask: VisionServices['ask']
  askJson: AskJson | null
  fetchBytes: FetchBytes | null
  context: string
}

const isSame = (one: string, other: string) => one.trim().toLowerCase() === other.trim().toLowerCase()

/**
 * The first reading goes in front unless the model lists it itself, so it can be confirmed. If the
 * model gives nothing, it stands alone, and the caller stops because there is nothing to compare.
 */
async function candidatesFor(item: ReferenceItem, { askJson, context }: Judges, notes: readonly Note[]) {
  const answer = await askJson?.(itemCandidatesPrompt(item, context, notes)).catch(unlessStopped(null))
  const listed = isRecord(answer) ? recordsIn(answer.candidates) : []
  const found = listed
    .map(
      (one): ItemCandidate => ({
        name: textIn(one.name),
        role: textIn(one.role),
        what: textIn(one.what),
        usedBy: textIn(one.usedBy),
        tell: textIn(one.tell),
      }),
    )
    .filter(({ name }) => name)
  const { name, role, what, usedBy } = item
  return found.some((one) => isSame(one.name, name)) ? found : [{ name, role, what, usedBy }, ...found]
}

/**
 * A failed search counts as an empty one. A note is written even then, and it keeps the same name
 * from being looked up again.
 */
async function research(about: string, fetchBytes: FetchBytes | null): Promise<Note> {
  const [article, results] = fetchBytes
    ? await Promise.all([
        searchWikipedia(about, { fetchBytes }).catch(() => null),
        searchWeb(about, { fetchBytes }).catch(() => []),
      ])
    : [null, []]
  const text = [article?.description, ...results.map(({ snippet }) => snippet)].filter(Boolean).join(' ')
  return { about, text: text || '(nothing found)' }
}

/** Weighs what else a thing could be against its pictures, as somebody would who builds film sets. */
export async function judged(
  first: ReferenceItem,
  pictures: string[],
  judges: Judges,
): Promise<ReferenceItem> {
  const checked: string[] = []
  const notes: Note[] = []
  let item = first
  for (let round = 0; round < MOST_ROUNDS; round++) {
    const candidates = await candidatesFor(item, judges, notes)
    if (candidates.length < 2) break
    const question = itemChoiceQuestion(item, candidates, judges.context)
    const answer = await askAboutPictures(judges.ask, pictures, question)
    if (!isRecord(answer)) break
    const told = recordIn(answer.scores)
    // A score that is missing or no number counts as 0.
    const scores = candidates.map((_, index) => Number(told[letterOf(index)]) || 0)
    const sorted = scores.toSorted((a, b) => b - a)
    // The first letter of the choice counts, so "b)" is read as B. Without a usable letter the
    // highest score decides, the earlier candidate on a tie.
    const named = candidates.findIndex(
      (_, index) => textIn(answer.choice).toUpperCase()[0] === letterOf(index),
    )
    const place = named === -1 ? scores.indexOf(sorted[0]!) : named
    const chosen = candidates[place]!
    const score = scores[place]!
    // This must be asked before the name is added, or each choice would look repeated.
    const isRepeated = checked.some((name) => isSame(name, chosen.name))
    checked.push(chosen.name)
    item = {
      ...item,
      name: chosen.name,
      what: chosen.what || item.what,
      role: roleIn(chosen.role) ?? item.role,
      usedBy: chosen.usedBy || item.usedBy,
      look: textIn(answer.look) || item.look,
      confidence: score,
    }
    const second = sorted[1]!
    // The tiny allowance is for rounding: 0.95 - 0.65 comes out just below 0.3 and should still
    // count as a clear lead.
    if (isRepeated || (score >= SURE && score - second >= CLEARLY - 1e-9)) break
    // Worth looking up is what scored at least as high as the second best and has no note yet, the
    // strongest first.
    const open = candidates
      .map(({ name }, index) => ({ name, score: scores[index]! }))
      .filter((one) => one.score > 0 && one.score >= second)
      .filter(({ name }) => !notes.some((note) => isSame(note.about, name)))
      .sort((a, b) => b.score - a.score)
    if (open.length === 0) break
    for (const { name } of open) notes.push(await research(name, judges.fetchBytes))
  }
  return {
    ...item,
    ...(notes.length > 0 && { researched: notes }),
    ...(checked.length > 0 && { checked }),
  }
}
