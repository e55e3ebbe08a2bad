/*
 * Writes slots and candidates as the plain lines that the prompts are made of. The slot's part
 * leaves out whatever is unknown, and each candidate becomes one line that starts with its number.
 * The ranking also measures the finished block to estimate what an insert costs in a question.
 */
import { oneLine } from '@/common/basics'
import { clock } from '@/common/time'
import { slotQueries, slotWant, subjectTerms } from '../slot'
import type { ClipCandidate, InsertSlot } from '../types'

const LONGEST_DESCRIPTION = 160

export function slotLines(slot: InsertSlot): string[] {
  const sentence = slot.context || slot.sentence
  const { research, seconds, named, named_kind, one_subject, topic, said, job } = slot
  const terms = subjectTerms(slot).join(', ')
  // A title that was looked up but not matched is kept out, as it could lead the model to the
  // wrong subject.
  const knows = research?.title && research.matched
  const summary = knows && research.summary ? ` — ${research.summary}` : ''
  const kind = slotWant(slot) === 'picture' ? 'picture (a still)' : 'video'
  return [
    slot.function && `Its function in the reference: ${slot.function}`,
    job && `What it does in the reference: ${job}`,
    named && `The sentence names this ${named_kind || 'thing'}: ${named}`,
    one_subject &&
      `Every insert of this edit shows ONE subject: ${one_subject}. A picture of that very thing, in a new view, beats one that only fits the sentence.`,
    knows && `Looked up on Wikipedia: "${research.title}"${summary}`,
    topic && `Topic of the edit: ${topic}`,
    terms && `What the picture must be of (country, place, person, time): ${terms}`,
    sentence && `The whole sentence spoken there in the edit: "${sentence}"`,
    said && `Said while it is on screen: "${said}"`,
    `Search phrases: ${slotQueries(slot).join(' | ')}`,
    `Preferred kind: ${kind}; length on screen: ${Number(seconds) || 0} s`,
  ].filter((line): line is string => Boolean(line))
}

function describe(title: string, description: string): string {
  const text = description.trim()
  const isLink = /^https?:\/\/\S+$/i.test(text)
  // A description containing the title would say it twice. The title is tested first because every
  // text includes the empty string, which would throw away the description of an untitled
  // candidate.
  const repeats = title.trim() && text.toLowerCase().includes(title.trim().toLowerCase())
  return text && !isLink && !repeats ? ` — ${oneLine(text).slice(0, LONGEST_DESCRIPTION)}` : ''
}

/** One line for each, by its number. */
export const candidateLines = (candidates: readonly ClipCandidate[]): string[] =>
  candidates.map(({ key, kind, source, duration, channel, site, title, description }) => {
    const length = kind === 'video' && duration ? ` ${clock(duration)}` : ''
    const from = channel ? `, channel "${oneLine(channel)}"` : site ? `, site ${site}` : ''
    const about = `${oneLine(title)}${describe(title, description)}`
    // The key loses its first letter, c7 becoming 7, and parsing the answer puts the c back. Keys
    // therefore need exactly one letter before the number.
    return `${key.slice(1)} [${kind}, ${source}${length}${from}] ${about}`
  })

export const CANDIDATES_HEAD =
  'Candidates (number [kind, source, length, channel or site] title — description):'

/**
 * Used both for the batch prompt and for its cost, so the estimate follows changes to the wording.
 */
export const insertBlock = (id: string, slot: InsertSlot, candidates: readonly ClipCandidate[]): string =>
  [`=== Insert ${id} ===`, ...slotLines(slot), CANDIDATES_HEAD, ...candidateLines(candidates)].join('\n')
