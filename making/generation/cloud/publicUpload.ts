import { mayFail } from '@/common/basics'
import { apiRequest, getConfig } from '@/making/world/proxy'

interface PublicHost {
  setting: string
  fileField: string
  fields?: Record<string, string>
  /** The picture's address in the answer. */
  addressIn(answer: unknown, host: string): string | null
}

const webAddress = (answer: unknown) =>
  typeof answer === 'string' && /^https?:/.test(answer.trim()) ? answer.trim() : null

/** Where a picture gets an address that other services can read, by the settings of the host. */
const HOSTS: readonly PublicHost[] = [
  {
    setting: 'REFERENCE_UPLOAD_FILES',
    fields: { reqtype: 'fileupload' },
    fileField: 'fileToUpload',
    addressIn: webAddress,
  },
  { setting: 'REFERENCE_UPLOAD_FILES_2', fileField: 'file', addressIn: webAddress },
  {
    setting: 'REFERENCE_UPLOAD_PICTURES',
    fileField: 'file',
    addressIn(answer, host) {
      const src = Array.isArray(answer) ? (answer[0] as { src?: string } | undefined)?.src : undefined
      return src ? new URL(src, host).href : null
    },
  },
]

async function uploadTo(host: PublicHost, picture: Blob): Promise<string | null> {
  const url = await getConfig(host.setting)
  if (!url) return null
  const subtype = (picture.type.split('/')[1] || 'jpg').replace('jpeg', 'jpg')
  const value = new Uint8Array(await picture.arrayBuffer())
  const file = { field: host.fileField, value, filename: `image.${subtype}`, contentType: picture.type }
  const others = Object.entries(host.fields ?? {}).map(([field, text]) => ({ field, value: text }))
  const answer = await apiRequest({ url, method: 'POST', formDataFields: [...others, file] })
  const isOk = answer.status >= 200 && answer.status <= 299
  const address = isOk ? host.addressIn(answer.body, url) : null
  if (!address)
    console.warn(`[Pollinations] ${host.setting}: ${answer.status}`, String(answer.body).slice(0, 200))
  return address
}

/** Puts a picture on the first public host that takes it. Everybody can see it there: the user has to agree first. */
export async function uploadPublicly(picture: Blob): Promise<string | null> {
  for (const host of HOSTS) {
    const address = await mayFail(`[Pollinations] ${host.setting}:`, () => uploadTo(host, picture))
    if (address) return address
  }
  return null
}
