/*
 * Turns the body of an answer into a short text for people. Bytes are decoded first, then read as
 * JSON where they are JSON, and the result goes through the same function again; an object gives
 * up the first of its usual error fields that is filled.
 */
import { attempt } from '@/common/basics'
import type { ApiAnswer } from '@/host/bridge'

const MOST = 200

/** Bytes in whichever form an answer has them; null for anything else. */
function bytesOf(value: unknown): Uint8Array | null {
  if (value instanceof ArrayBuffer) return new Uint8Array(value)
  // A view may cover just a part of its buffer, so its offset and length count.
  if (ArrayBuffer.isView(value)) return new Uint8Array(value.buffer, value.byteOffset, value.byteLength)
  // An empty list is no bytes; it ends as the JSON text '[]'.
  const isList =
    Array.isArray(value) &&
    value.length > 0 &&
    value.every((byte) => Number.isInteger(byte) && byte >= 0 && byte <= 255)
  return isList ? Uint8Array.from(value as number[]) : null
}

export function bytesToText(value: unknown): string | null {
  const bytes = bytesOf(value)
  return bytes && new TextDecoder().decode(bytes)
}

/** What a service said, in whichever form it said it. */
export function apiBodyText(body: unknown): string {
  if (body === null || body === undefined || body === '') return ''
  if (typeof body === 'string') return body.slice(0, MOST)
  const text = bytesToText(body)?.trim()
  if (text !== undefined) {
    // The bytes of '{"detail":"bad request"}' become an object and then 'bad request'; those of
    // 'hi' are no JSON and stay text.
    const value: unknown = text ? attempt(() => JSON.parse(text)) : ''
    return value === undefined ? text.slice(0, MOST) : apiBodyText(value)
  }
  if (typeof body !== 'object') return String(body)
  const { error, message, detail } = body as { error?: unknown; message?: unknown; detail?: unknown }
  // `?.` lets a string or a missing `error` pass: neither has a message, so the next fields are
  // tried.
  const inner = (error as { message?: unknown } | null | undefined)?.message
  if (inner) return String(inner)
  if (message) return String(message)
  if (typeof error === 'string' && error) return error
  if (detail) return typeof detail === 'string' ? detail : JSON.stringify(detail)
  // The limit holds here and for plain text; a message taken from a field keeps its full length.
  return JSON.stringify(body).slice(0, MOST)
}

export const formatApiError = (label: string, { status, body }: Pick<ApiAnswer, 'status' | 'body'>): string =>
  `${label} (HTTP ${status}): ${apiBodyText(body) || 'No response body'}`
