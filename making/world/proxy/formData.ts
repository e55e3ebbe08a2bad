import type { FormDataField } from '@/host/bridge'

/** A form as it can cross to the host. */
export function serializeFormData(form: FormData): Promise<FormDataField[]> {
  return Promise.all(
    [...form.entries()].map(async ([field, value]) => {
      if (typeof value === 'string') return { field, value }
      return {
        field,
        value: new Uint8Array(await value.arrayBuffer()),
        filename: value.name || 'file',
        contentType: value.type || 'application/octet-stream',
      }
    }),
  )
}
