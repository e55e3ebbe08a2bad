import type { FormDataField } from '@/host/bridge'
import { fileField as fieldOfFile } from '@/making/world/proxy'
import type { GatewayFile } from './types'

const JSON_TYPE = 'application/json'

/** A file of a form; what lies on the disk is read there, when it is sent. */
export async function fileField(
  field: string,
  content: GatewayFile,
  fileName: string,
  type = JSON_TYPE,
): Promise<FormDataField> {
  // A file that names its place may have been made without its bytes.
  const { path } = content as { path?: string }
  if (path) return fieldOfFile(field, { path }, fileName, type)
  if (!(content instanceof Blob)) throw new Error(`„${fileName}“ hat weder Inhalt noch Pfad.`)
  const isAsNamed = content instanceof File && content.name === fileName && content.type
  return fieldOfFile(field, content, fileName, isAsNamed ? content.type : type)
}

export const jsonFile = (value: unknown): Blob => new Blob([JSON.stringify(value)], { type: JSON_TYPE })

export const textField = (field: string, value: string): FormDataField => ({ field, value })

/** Under which name a file travels when nobody gives it one. */
export const nameOf = (content: GatewayFile, otherwise: string): string =>
  ('name' in content && content.name) || otherwise
