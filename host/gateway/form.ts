import { randomUUID } from 'node:crypto'
import { stat } from 'node:fs/promises'
import { basename } from 'node:path'
import { Readable } from 'node:stream'
import type { GatewayField } from '@/host/bridge'
import { openFile } from '@/host/ground'
import { buildMultipartHead } from '@/host/keys'

/** The bytes of a file as it was when the form was measured: a server waits for exactly so many. */
async function* bytesOf(path: string, size: number): AsyncGenerator<Buffer> {
  if (size === 0) return
  let read = 0
  for await (const piece of (await openFile(path)).createReadStream({ end: size - 1 })) {
    read += piece.length
    yield piece
  }
  if (read < size) throw new Error(`„${basename(path)}“ wurde kleiner, während sie gesendet wurde.`)
}

/** A form whose files are read while it is sent. `onSent` hears how much of it has been taken. */
export async function streamForm(
  form: readonly GatewayField[],
  onSent: (sent: number, total: number) => void,
): Promise<{ body: Readable; type: string; length: number }> {
  const boundary = `----form${randomUUID()}`
  const parts = await Promise.all(
    form.map(async (part) => {
      const isText = 'value' in part
      const about = isText
        ? { field: part.field }
        : { field: part.field, filename: part.fileName, contentType: part.type }
      const head = Buffer.from(`--${boundary}\r\n${buildMultipartHead(about)}`)
      if ('path' in part) return { head, path: part.path, size: (await stat(part.path)).size }
      const bytes = Buffer.from(isText ? part.value : part.bytes)
      return { head, bytes, size: bytes.length }
    }),
  )
  const end = Buffer.from(`--${boundary}--\r\n`)
  const length = parts.reduce((sum, { head, size }) => sum + head.length + size + 2, end.length)

  async function* pieces() {
    for (const { head, size, ...content } of parts) {
      yield head
      if (content.path) yield* bytesOf(content.path, size)
      else if (content.bytes) yield content.bytes
      yield Buffer.from('\r\n')
    }
    yield end
  }
  async function* counted() {
    let sent = 0
    for await (const piece of pieces()) {
      yield piece
      // Asked for the next one: this one is on its way.
      sent += piece.length
      onSent(sent, length)
    }
  }
  return {
    body: Readable.from(counted(), { objectMode: false }),
    type: `multipart/form-data; boundary=${boundary}`,
    length,
  }
}
