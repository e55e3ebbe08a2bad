import type { FormDataField } from '@/host/bridge'

/** A file of a form. One that lies on the disk is only named: the host reads it while it sends the form. */
export async function fileField(
  field: string,
  file: Blob | { path: string; range?: { from: number; to: number } },
  filename: string,
  contentType: string,
): Promise<FormDataField> {
  const about = { field, filename, contentType: contentType || 'application/octet-stream' }
  if ('path' in file) return { ...about, path: file.path, range: file.range }
  return { ...about, value: new Uint8Array(await file.arrayBuffer()) }
}

/** A form as it can cross to the host. */
export const serializeFormData = (
  form: Iterable<
    readonly [name: string, value: string | File | { path: string; name: string; type: string }]
  >,
): Promise<FormDataField[]> =>
  Promise.all(
    [...form].map(async ([field, value]) =>
      typeof value === 'string'
        ? { field, value }
        : fileField(field, value, value.name || 'file', value.type),
    ),
  )
