import { formatBytes, mapValues, textBytes } from '@/common/basics'

/**
 * How a message crosses between a page and the host: text when it is short and holds no bytes, otherwise
 * one binary frame of a JSON head and the byte arrays it refers to, so that pictures and sound
 * never become text.
 */

type WireValue = unknown

const decoder = new TextDecoder()

function asBytes(value: unknown): Uint8Array | null {
  if (value instanceof Uint8Array) return value
  if (value instanceof ArrayBuffer) return new Uint8Array(value)
  if (ArrayBuffer.isView(value)) return new Uint8Array(value.buffer, value.byteOffset, value.byteLength)
  return null
}

const holdsBytes = (value: unknown): boolean =>
  typeof value === 'object' &&
  value !== null &&
  (asBytes(value) !== null || Object.values(value).some(holdsBytes))

const tooLarge = (size: number, largest: number) =>
  new Error(
    `Das sind mit ${formatBytes(size)} zu viele Daten auf einmal: Höchstens ${formatBytes(largest)} gehen. Nimm eine kleinere Datei oder einen kürzeren Ausschnitt.`,
  )

/** Longer texts cross as bytes: a page that sends a large project as text stands still for longer. */
const LONG_TEXT = 100_000

export function encodeMessage(message: WireValue, largest = Infinity): string | Uint8Array<ArrayBuffer> {
  const parts: Uint8Array[] = []
  const refer = (value: unknown): unknown => {
    const bytes = asBytes(value)
    return bytes ? { $bytes: parts.push(bytes) - 1 } : value
  }
  // Node's Buffer would become a number for each byte before a replacer sees it, so what holds one is copied without.
  const withReferences = (_key: string, value: unknown) => {
    if (!value || typeof value !== 'object') return value
    if (Array.isArray(value)) return value.some(asBytes) ? value.map(refer) : value
    if (!Object.values(value).some(asBytes)) return value
    return mapValues(value, (part) => refer(part))
  }
  const head = JSON.stringify(refer(message), holdsBytes(message) ? withReferences : undefined)
  if (parts.length === 0 && head.length < LONG_TEXT) return head

  const headBytes = textBytes(head)
  const size = parts.reduce((sum, part) => sum + 4 + part.byteLength, 4 + headBytes.byteLength)
  if (size > largest) throw tooLarge(size, largest)
  const frame = new Uint8Array(size)
  const view = new DataView(frame.buffer)
  let at = 0
  for (const part of [headBytes, ...parts]) {
    view.setUint32(at, part.byteLength)
    frame.set(part, at + 4)
    at += 4 + part.byteLength
  }
  return frame
}

export function decodeMessage(frame: string | ArrayBuffer | Uint8Array): WireValue {
  if (typeof frame === 'string') return JSON.parse(frame)
  const bytes = frame instanceof Uint8Array ? frame : new Uint8Array(frame)
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  const parts: Uint8Array[] = []
  for (let at = 0; at < bytes.byteLength; ) {
    const length = view.getUint32(at)
    parts.push(bytes.subarray(at + 4, at + 4 + length))
    at += 4 + length
  }
  const [head, ...rest] = parts
  const text = decoder.decode(head)
  if (rest.length === 0) return JSON.parse(text)
  return JSON.parse(text, (_key, value) =>
    value && typeof value === 'object' && typeof value.$bytes === 'number' ? rest[value.$bytes] : value,
  )
}

/** What a page sends: a request with an id, or a message without an answer. */
export type PageMessage =
  | { kind: 'request'; id: number; message: string; args: unknown[] }
  | { kind: 'send'; message: string; args: unknown[] }

export type HostMessage =
  | { kind: 'answer'; id: number; value: unknown }
  | { kind: 'failure'; id: number; error: string }
  | { kind: 'notice'; message: string; payload: unknown }

export const SOCKET_PATH = '/__bridge'
export const SYNC_PATH = '/__bridge/sync'
