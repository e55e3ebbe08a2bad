import type { FormDataField } from '@/host/bridge'

/** As browsers write names, so that none can end its header or add a field. */
const escapeName = (name: string) =>
  name.replace(/["\r\n]/g, (character) => ({ '"': '%22', '\r': '%0D', '\n': '%0A' })[character]!)

const headerText = (value: string) => value.replace(/[\r\n]/g, ' ')

/** What stands in front of a part's content. */
export function buildMultipartHead({
  field,
  filename,
  contentType,
}: Pick<FormDataField, 'field' | 'filename' | 'contentType'>): string {
  const head = `Content-Disposition: form-data; name="${escapeName(field)}"`
  if (!filename) return `${head}\r\n\r\n`
  const type = headerText(contentType || 'application/octet-stream')
  return `${head}; filename="${escapeName(filename)}"\r\nContent-Type: ${type}\r\n\r\n`
}
