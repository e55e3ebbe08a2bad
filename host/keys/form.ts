import { randomUUID } from 'node:crypto'
import { stat } from 'node:fs/promises'
import { basename } from 'node:path'
import { Readable } from 'node:stream'
import type { FormDataField, SentShare } from '@/host/bridge'
import { messageOf, openFile } from '@/host/ground'

/** As browsers write names, so that none can end its header or add a field. */
const escapeName = (name: string) =>
  name.replace(/["\r\n]/g, (character) => ({ '"': '%22', '\r': '%0D', '\n': '%0A' })[character]!)

/** What stands in front of a part's content. */
function buildMultipartHead({
  field,
  filename,
  contentType,
}: Pick<FormDataField, 'field' | 'filename' | 'contentType'>): string {
  const head = `Content-Disposition: form-data; name="${escapeName(field)}"`
  if (!filename) return `${head}\r\n\r\n`
  const type = (contentType || 'application/octet-stream').replace(/[\r\n]/g, ' ')
  return `${head}; filename="${escapeName(filename)}"\r\nContent-Type: ${type}\r\n\r\n`
}

/** A file of the form is gone or damaged: the service has no part in it. */
export class UnreadableFile extends Error {}

const unreadable = (error: unknown): never => {
  throw new UnreadableFile(messageOf(error))
}

/** The bytes of a file as it was when the form was measured: a server waits for exactly so many. */
async function* bytesOf(path: string, { from, to }: { from: number; to: number }): AsyncGenerator<Buffer> {
  if (from === to) return
  let read = 0
  const file = await openFile(path).catch(unreadable)
  const stream = file.createReadStream({ start: from, end: to - 1 })
  try {
    for await (const piece of stream) {
      read += piece.length
      yield piece
    }
  } catch (error) {
    throw stream.errored ? new UnreadableFile(messageOf(error)) : error
  }
  if (read < to - from)
    throw new UnreadableFile(
      `Die Datei „${basename(path)}“ wurde kleiner, während sie gesendet wurde. Sende sie noch einmal.`,
    )
}

const TOLD_EVERY_MS = 250

/** Tells now and then how much has left, and always when all of it has. */
function nowAndThen(tell: (share: SentShare) => void) {
  let last = 0
  return (sent: number, total: number) => {
    const now = performance.now()
    if (sent < total && now - last < TOLD_EVERY_MS) return
    last = now
    tell({ sent, total })
  }
}

/** A form whose files are read while it is sent. `onSent` hears how much of it has been taken. */
export async function streamForm(
  form: readonly FormDataField[],
  onSent: (share: SentShare) => void = () => {},
): Promise<{ body: Readable; type: string; length: number }> {
  const boundary = `----form${randomUUID()}`
  const parts = await Promise.all(
    form.map(async (part) => {
      const head = Buffer.from(`--${boundary}\r\n${buildMultipartHead(part)}`)
      if (part.path !== undefined) {
        const { path, range = { from: 0, to: (await stat(path).catch(unreadable)).size } } = part
        return { head, path, range, size: range.to - range.from }
      }
      const bytes = typeof part.value === 'string' ? Buffer.from(part.value) : Buffer.from(part.value)
      return { head, bytes, size: bytes.length }
    }),
  )
  const end = Buffer.from(`--${boundary}--\r\n`)
  const length = parts.reduce((sum, { head, size }) => sum + head.length + size + 2, end.length)

  async function* pieces() {
    for (const { head, bytes, path, range } of parts) {
      yield head
      if (bytes) yield bytes
      else yield* bytesOf(path, range)
      yield Buffer.from('\r\n')
    }
    yield end
  }
  async function* counted() {
    const tell = nowAndThen(onSent)
    let sent = 0
    for await (const piece of pieces()) {
      yield piece
      // Asked for the next one: this one is on its way.
      sent += piece.length
      tell(sent, length)
    }
  }
  return {
    body: Readable.from(counted(), { objectMode: false }),
    type: `multipart/form-data; boundary=${boundary}`,
    length,
  }
}
