import { oneLine } from '@/common/basics'
import { isSameWord, keywords, namedTerms, namedWords, slotQueries, subjectWords, unique } from '../slot'
import type { ClipCandidate, InsertSlot } from '../types'

const SUBJECT_WEIGHT = 3
const NAMED_BOOST = 8
const NAMED_PART_BOOST = 3
/** Candidates of a slot that the models see. */
export const RANK_KEEP = 12

const yearsIn = (text: string): string[] => text.match(/\b(?:1[5-9]|20)\d\d\b/g) ?? []

/** How well a candidate's texts name the very thing that the slot means. */
function namedMatch(slot: InsertSlot, candidate: ClipCandidate | null): number {
  const terms = namedTerms(slot)
  if (terms.length === 0 || !candidate) return 0
  if (candidate.named) return NAMED_BOOST
  const text = [candidate.title, candidate.description, candidate.url].join(' ')
  const said = new Set(namedWords(text))
  const years = yearsIn(text)
  let lift = 0
  for (const term of terms) {
    const words = unique(namedWords(term))
    if (words.length === 0) continue
    const found = words.filter((word) => said.has(word)).length
    if (found === words.length) return NAMED_BOOST
    const ownYears = yearsIn(term)
    const isOtherYear = ownYears.length > 0 && years.some((year) => !ownYears.includes(year))
    const isFirstAlone = words.length > 1 && !words.slice(1).some((word) => said.has(word))
    if (!isOtherYear && !isFirstAlone && found * 2 >= words.length) lift = NAMED_PART_BOOST
  }
  return lift
}

/** "Angela" of "Angela Merkel": without the rest of the name it is somebody else. */
function firstNamesAlone(slot: InsertSlot, said: readonly string[]): Set<string> {
  const names = [...namedTerms(slot), oneLine(slot.person), oneLine(slot.place)]
  return new Set(
    names.flatMap((name) => {
      const [first, ...rest] = unique(namedWords(name))
      const isWhole = rest.some((word) => said.some((one) => isSameWord(one, word)))
      return first && rest.length > 0 && !isWhole ? [first] : []
    }),
  )
}

function wordOverlap(slot: InsertSlot, candidate: ClipCandidate): number {
  const { topic, job, said, context } = slot
  const wanted = new Set(keywords([...slotQueries(slot), topic, job, said, context].join(' ')))
  const subjects = subjectWords(slot)
  const words = unique(keywords(`${candidate.title} ${candidate.description}`))
  const alone = firstNamesAlone(slot, words)
  const points = words.map((word) => {
    if (alone.has(word)) return 1
    if (subjects.some((subject) => isSameWord(word, subject))) return SUBJECT_WEIGHT
    return wanted.has(word) ? 1 : 0
  })
  return points.reduce<number>((sum, point) => sum + point, 0) + namedMatch(slot, candidate)
}

const isStockPicture = ({ kind, stock }: ClipCandidate) => kind === 'picture' && Boolean(stock)

/** Orders candidates by what their texts say. */
export function prerank(slot: InsertSlot, candidates: readonly ClipCandidate[]): ClipCandidate[] {
  const scores = new Map(candidates.map((one) => [one, wordOverlap(slot, one)]))
  return candidates.toSorted(
    (a, b) => scores.get(b)! - scores.get(a)! || Number(isStockPicture(a)) - Number(isStockPicture(b)),
  )
}
