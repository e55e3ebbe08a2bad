import type { GatewayField } from '@/host/bridge'
import type { GatewayFile } from './types'

const JSON_TYPE = 'application/json'

/** A file of a form; what lies on the disk is read there, when it is sent. */
export async function fileField(
  field: string,
  content: GatewayFile,
  fileName: string,
  type = JSON_TYPE,
): Promise<GatewayField> {
  // A file that names its place may have been made without its bytes.
  if ('path' in content && content.path) return { field, fileName, type, path: content.path }
  if (!(content instanceof Blob)) throw new Error(`„${fileName}“ hat weder Inhalt noch Pfad.`)
  const isAsNamed = content instanceof File && content.name === fileName && content.type
  const bytes = new Uint8Array(await content.arrayBuffer())
  return { field, fileName, type: isAsNamed ? content.type : type, bytes }
}

export const jsonFile = (value: unknown): Blob => new Blob([JSON.stringify(value)], { type: JSON_TYPE })

export const textField = (field: string, value: string): GatewayField => ({ field, value })

/** Under which name a file travels when nobody gives it one. */
export const nameOf = (content: GatewayFile, otherwise: string): string =>
  ('name' in content && content.name) || otherwise
