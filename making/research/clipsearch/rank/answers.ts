/*
 * Turns what a text model wrote about an order into lists of candidates. Answers are read
 * leniently, as whole JSON, as JSON that broke off or, for one insert, as plain text with numbers
 * in it. Keys that match no candidate are dropped, and the caller adds the candidates left
 * unnamed.
 */
import { isRecord, jsonOrNull } from '@/common/basics'
import { closedJson } from '@/common/text'
import { unique } from '../slot'
import type { ClipCandidate } from '../types'
import type { RankEntry } from './types'

export interface Ranked {
  named: ClipCandidate[]
  why: string
}

/** What a model meant as JSON, also when its answer was cut off; null for other texts. */
export const readAnswer = (answer: unknown): unknown =>
  typeof answer === 'string' ? (jsonOrNull(answer) ?? jsonOrNull(closedJson(answer))) : answer

/**
 * Brings 7, "7" and " C7 " to "c7", the form of the candidates' keys; other text stays and later
 * matches nothing.
 */
const asKey = (value: unknown) =>
  String(value)
    .trim()
    .replace(/^c?(\d+)$/i, 'c$1')

function keysIn(order: unknown): string[] {
  if (typeof order === 'string') return (order.match(/\d+/g) ?? []).map(asKey)
  return Array.isArray(order) ? order.map(asKey) : []
}

export function parseRank(answer: unknown, candidates: readonly ClipCandidate[]): Ranked {
  const read = readAnswer(answer)
  const record = isRecord(read) ? read : null
  const keys = record ? keysIn(record.order) : (String(answer).match(/\bc?\d+\b/gi) ?? []).map(asKey)
  const byKey = new Map(candidates.map((one) => [one.key, one]))
  // For c1 to c3 an order of "2 2 9 1" gives c2 and c1: the repeat and the unknown 9 fall away.
  return {
    named: unique(keys).flatMap((key) => byKey.get(key) ?? []),
    why: typeof record?.why === 'string' ? record.why : '',
  }
}

/** By the entries' ids; those without a usable answer are missing. */
export function parseRankBatch(answer: unknown, entries: readonly RankEntry[]): Map<string, Ranked> {
  const read = readAnswer(answer)
  const inserts = isRecord(read) && typeof read.inserts === 'object' && read.inserts ? read.inserts : read
  const rowOf = (id: string): unknown =>
    Array.isArray(inserts)
      ? inserts.find((row) => String(row?.id ?? row?.insert) === id)
      : isRecord(inserts) && inserts[id]
  return new Map(
    entries.flatMap(({ id, base }) => {
      const row = rowOf(id)
      // An insert without an order is left out of the map, which makes the caller ask about it
      // alone.
      const isUsable = isRecord(row) && (Array.isArray(row.order) || typeof row.order === 'string')
      return isUsable ? [[id, parseRank(row, base)] as const] : []
    }),
  )
}
