import type { Sendable } from '@/making/world/media'
import { apiRequest, type FormDataField, fileField, type UploadWatch } from '@/making/world/proxy'
import { runway } from './runwayService'

interface UploadSlot {
  uploadUrl: string
  fields?: Record<string, string>
  runwayUri: string
  error?: string
}

/** By its extension the service knows a file; people call their media as they like. */
const namedByKind = ({ name, type }: Sendable) =>
  /\.\w{2,4}$/.test(name) ? name : `film.${type === 'video/quicktime' ? 'mov' : 'mp4'}`

/** Brings a clip to the service; answers the address by which its tasks know it. */
export async function uploadVideoToRunway(file: Sendable, watch?: UploadWatch): Promise<string> {
  const filename = namedByKind(file)
  const slot = await runway.post<UploadSlot>('/uploads', { filename, type: 'ephemeral' })
  if (slot.status !== 200) {
    console.error(`[Runway] Upload init error (${slot.status}):`, slot.body)
    throw runway.fail(slot.body?.error || `Runway upload init error (${slot.status})`, slot)
  }
  const { uploadUrl, fields = {}, runwayUri } = slot.body
  const formDataFields: FormDataField[] = [
    ...Object.entries(fields).map(([field, value]) => ({ field, value })),
    await fileField('file', file, filename, file.type || 'video/mp4'),
  ]
  // The service's store is not the service: no key goes there.
  const answer = await apiRequest({ url: runway.addressIn(uploadUrl), method: 'POST', formDataFields }, watch)
  if (answer.status < 200 || answer.status > 299)
    throw runway.fail(`Runway file upload failed (${answer.status})`, answer)
  console.log(`[Runway] Video uploaded: ${runwayUri}`)
  return runwayUri
}
