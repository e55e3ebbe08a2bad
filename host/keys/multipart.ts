import type { FormDataField } from '@/host/bridge'

/** As browsers write names, so that none can end its header or add a field. */
const escapeName = (name: string) =>
  name.replace(/["\r\n]/g, (character) => ({ '"': '%22', '\r': '%0D', '\n': '%0A' })[character]!)

const headerText = (value: string) => value.replace(/[\r\n]/g, ' ')

export function buildMultipartBody(fields: readonly FormDataField[]): { body: Buffer; contentType: string } {
  const boundary = `----FormBoundary${Math.random().toString(36).slice(2)}${Math.random().toString(36).slice(2)}`
  const parts: Buffer[] = []
  for (const { field, value, filename, contentType } of fields) {
    let head = `--${boundary}\r\nContent-Disposition: form-data; name="${escapeName(field)}"`
    if (filename) {
      head += `; filename="${escapeName(filename)}"\r\n`
      head += `Content-Type: ${headerText(contentType || 'application/octet-stream')}`
    }
    parts.push(
      Buffer.from(`${head}\r\n\r\n`),
      typeof value === 'string' ? Buffer.from(value) : Buffer.from(value ?? []),
      Buffer.from('\r\n'),
    )
  }
  parts.push(Buffer.from(`--${boundary}--\r\n`))
  return { body: Buffer.concat(parts), contentType: `multipart/form-data; boundary=${boundary}` }
}
