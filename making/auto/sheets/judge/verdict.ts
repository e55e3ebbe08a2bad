/*
 * Turns the free text of a vision model into a verdict with fixed fields. The JSON is taken out of
 * the text first, then each field is read leniently, because models vary in how they write
 * booleans, numbers and sides. Numbered keys are gathered into lists whose order follows the
 * numbers in the keys, not their order in the answer.
 */
import { isRecord } from '@/common/basics'
import { extractModelJson } from '@/making/model'
import { SIDE_NAMES } from '@/making/script'

type SeenSide = 'left' | 'centre' | 'right' | 'absent' | null

/**
 * Takes a real true as well as the words, so "Yes " and "JA" count; a missing value becomes
 * "undefined" and is false.
 */
const isTrue = (value: unknown) => value === true || /^(?:true|yes|ja)$/i.test(String(value).trim())

const SEEN: Readonly<Record<string, SeenSide>> = {
  ...SIDE_NAMES,
  absent: 'absent',
  none: 'absent',
  no: 'absent',
  missing: 'absent',
  'not visible': 'absent',
}

/**
 * Lower case and trimmed before the lookup: " Left" is tried as "left". A word that the table
 * lacks gives null, which is not the same as 'absent'.
 */
const sideOf = (value: unknown): SeenSide => SEEN[String(value).trim().toLowerCase()] ?? null

/** The values of keys that count from 1. */
function listed<Value>(
  answer: Record<string, unknown>,
  pattern: RegExp,
  read: (value: unknown) => Value,
): Value[] | undefined {
  // Filled by index, so an answer with `person_2_side` alone leaves index 0 empty and keeps the
  // second person second.
  const found: Value[] = []
  for (const [key, value] of Object.entries(answer)) {
    // A key that doesn't match gives NaN, and NaN > 0 is false, so it is skipped together with a
    // number 0.
    const number = Number(pattern.exec(key)?.[1])
    if (number > 0) found[number - 1] = read(value)
  }
  return found.length > 0 ? found : undefined
}

/** What a model has seen; null where it was not asked or said nothing that can be read. */
export function readJudgeVerdict(text?: string) {
  const answer = extractModelJson(text)
  if (!isRecord(answer)) return null
  // Reads "3 people" as 3; "none" gives NaN and becomes null below, and a negative count becomes
  // 0.
  const people = Number.parseInt(String(answer.people), 10)
  // Keeps "not answered" (null) apart from "answered with no" (false).
  const asked = (key: string) => (key in answer ? isTrue(answer[key]) : null)
  const sides = listed(answer, /^person_(\d)_side$/, sideOf)
  const objectsVisible = listed(answer, /^object_(\d)_visible$/, isTrue)
  return {
    ...('shows' in answer && { shows: isTrue(answer.shows) }),
    people: Number.isNaN(people) ? null : Math.max(0, people),
    text: isTrue(answer.text),
    productVisible: asked('product_visible'),
    productMatches: asked('product_matches'),
    ...(sides && { sides }),
    ...(objectsVisible && { objectsVisible }),
  }
}
export type JudgeVerdict = NonNullable<ReturnType<typeof readJudgeVerdict>>
