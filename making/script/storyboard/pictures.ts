import { isRecord, listIn, recordsIn } from '@/common/basics'
import type { NarrationLine } from '../records'
import { memberOf } from '../words/values'

/** A picture as it was written, with the line that it belongs to. */
interface RawPicture {
  raw: unknown
  lineId: string | null
  /** Which of several pictures of its line, from 0. */
  part: number
  /** The first of these, when an earlier reading has found it. */
  partOf?: string
}

export interface ReadLine {
  line: NarrationLine
  raw: unknown
}

/** A picture with parts is one picture for each, all of them of the same line. */
function inParts(raw: unknown, lineId: string | null): RawPicture[] {
  const parts = isRecord(raw) ? recordsIn(raw.parts) : []
  if (!isRecord(raw) || parts.length < 2) return [{ raw, lineId, part: 0 }]
  const { parts: _, ...whole } = raw
  return parts.map((part, index) => ({
    raw: {
      ...whole,
      ...part,
      entity_ids: memberOf(part, 'entity_ids', 'entityIds') ?? memberOf(whole, 'entity_ids', 'entityIds'),
    },
    lineId,
    part: index,
  }))
}

export function scenePictures(
  lines: readonly ReadLine[],
  shots: unknown,
  tellOfOrder: (pictures: number) => void,
): RawPicture[] {
  const inLines = lines.flatMap(({ line, raw }) =>
    isRecord(raw) && isRecord(raw.shot) ? inParts(raw.shot, line.id) : [],
  )
  const beside = listIn(shots)
  const idNow = new Map(lines.map(({ line, raw }) => [isRecord(raw) ? raw.id : undefined, line.id]))
  const named = beside.map((raw) => (isRecord(raw) ? memberOf(raw, 'lineId', 'line_id') : undefined))
  const lineOf = named.map((id) => (typeof id === 'string' ? idNow.get(id) : undefined) ?? null)

  // Only pictures that say nothing of a line are dealt out; one read before says null when it has none.
  const open = beside.flatMap((raw, index) =>
    (isRecord(raw) && raw.lineId === null) || lineOf[index] ? [] : [index],
  )
  if (inLines.length === 0 && open.length > 0) {
    const free = lines.filter(({ line }) => !lineOf.includes(line.id))
    const dealt = Math.min(free.length, open.length)
    for (let index = 0; index < dealt; index++) lineOf[open[index]!] = free[index]!.line.id
    if (dealt > 0) tellOfOrder(dealt)
  }
  return [
    ...inLines,
    ...beside.flatMap((raw, index) =>
      inParts(raw, lineOf[index]!).map((picture) =>
        isRecord(raw) && typeof raw.partOf === 'string' ? { ...picture, partOf: raw.partOf } : picture,
      ),
    ),
  ]
}
