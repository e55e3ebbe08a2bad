import { isRecord } from '@/common/basics'
import type { ModelMessage } from '@/common/models'
import { unlessStopped } from './cancel'
import { extractModelJson, repairTruncatedJson } from './json'

/** So many messages may one answer take. */
const MOST_PARTS = 16

/** What tells an entry of a list from the others. */
const nameOf = (entry: unknown): unknown =>
  isRecord(entry) ? (entry.id ?? entry.title ?? entry.name ?? entry.sentence) : entry

/** A list with what comes after it; a model that starts over adds only what was not there. */
function longerList(before: readonly unknown[], more: readonly unknown[]): unknown[] {
  const known = new Set(before.map(nameOf))
  const startsOver = more.length > 0 && nameOf(more[0]) !== undefined && known.has(nameOf(more[0]))
  return [...before, ...(startsOver ? more.filter((entry) => !known.has(nameOf(entry))) : more)]
}

/** An answer that broke off, with the part that came after it. */
function withNextPart(answer: Record<string, unknown>, part: Record<string, unknown>) {
  const whole = { ...answer }
  for (const [name, more] of Object.entries(part)) {
    const before = whole[name]
    if (Array.isArray(before) && Array.isArray(more)) whole[name] = longerList(before, more)
    else if (isRecord(before) && isRecord(more)) whole[name] = { ...more, ...before }
    else whole[name] ??= more
  }
  return whole
}

function nextPartMessage(answer: Record<string, unknown>): string {
  const lists = Object.entries(answer).flatMap(([name, list]) =>
    Array.isArray(list) ? [`"${name}" has its first ${list.length}`] : [],
  )
  return [
    'Your answer was longer than one message may be and broke off. What stands above has arrived and stays as it is',
    lists.length > 0 ? ` (${lists.join(', ')}).` : '.',
    ' Go on right after it, to the end: return JSON of the same shape that holds ONLY what is still missing, and repeat nothing.',
  ].join('')
}

/**
 * Reads an answer, and gives it also as the text that goes back to the model; one that broke off at the model's limit
 * goes on in further messages, or parts, until it is whole.
 */
export async function readWhole(fullText: string, goOn: (soFar: ModelMessage[]) => Promise<string>) {
  const closed = extractModelJson(fullText)
  const cut = closed ?? repairTruncatedJson(fullText)
  if (closed !== null || !isRecord(cut)) return { answer: cut, text: fullText, parts: 1 }
  let answer = cut
  let text = JSON.stringify(answer)
  let parts = 1
  for (let isOpen = true; isOpen && parts < MOST_PARTS; parts++) {
    const soFar = [
      { role: 'assistant', content: text },
      { role: 'user', content: nextPartMessage(answer) },
    ] as const
    const more = await goOn([...soFar]).catch(
      unlessStopped('', '[model] the end of a long answer is missing:'),
    )
    const rest = extractModelJson(more)
    const part = rest ?? repairTruncatedJson(more)
    if (!isRecord(part)) break
    answer = withNextPart(answer, part)
    const longer = JSON.stringify(answer)
    isOpen = rest === null && longer.length > text.length
    text = longer
  }
  return { answer, text, parts }
}
export type Said = Awaited<ReturnType<typeof readWhole>>
