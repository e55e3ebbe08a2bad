/*
 * Reads a form into one list of fields in their order, which the two lookups then search.
 */
import type { IncomingMessage } from 'node:http'
import { buffer } from 'node:stream/consumers'
import type { EditRequest, SentField } from './types'

const KEPT_BYTES = 4_000_000

export async function readForm(request: IncomingMessage): Promise<EditRequest> {
  const headers = { 'content-type': request.headers['content-type'] ?? '' }
  const form = await new Response(await buffer(request), { headers }).formData()
  const fields: SentField[] = []
  for (const [field, value] of form) {
    if (typeof value === 'string') fields.push({ field, value })
    else {
      const { name: fileName, type, size } = value
      // A file of 4000000 bytes keeps its content; a larger one keeps only name, type and size.
      const bytes = size <= KEPT_BYTES ? new Uint8Array(await value.arrayBuffer()) : undefined
      fields.push({ field, fileName, type, size, bytes })
    }
  }
  return {
    fields,
    // Gives the first field of a repeated name, while `files` gives them all.
    text: (name) => fields.find(({ field }) => field === name)?.value,
    files: (name) => fields.flatMap(({ field, fileName }) => (field === name && fileName ? [fileName] : [])),
  }
}
