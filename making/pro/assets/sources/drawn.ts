import { messageOf } from '@/common/basics'
import { base64Of } from '@/common/media'
import { generateVideoWithPolling, loadCloud, waitForServerBack } from '@/making/generation'
import { listTitle } from '@/making/research'
import { world } from '@/making/world'
import { saveFile } from '@/making/world/media'
import { cutOutPicture } from '../../gateway'
import type { OutsideDeps, OutsideMedia, Slot } from '../types'

const PICTURE_MODEL = 'comfy:qwen-image-2.1-turbo'
const CLIP_MODEL = 'ltx-2.5-local'
const LONGEST_S = 5

/** The server loses its output now and then; it is the same again once it is back. */
async function onceMore<T>(make: () => Promise<T>): Promise<T> {
  try {
    return await make()
  } catch (error) {
    if (!/broken pipe|errno 32/i.test(messageOf(error)) || !(await waitForServerBack())) throw error
    return make()
  }
}

async function saved(projectPath: string, file: Blob | null, kind: 'image' | 'video') {
  if (!file) throw new Error('Die Datei ließ sich nicht im Projekt speichern')
  return saveFile(projectPath, file, kind)
}

const blobAt = async (address: string | undefined) => (address ? (await fetch(address)).blob() : null)

/** Has the generation server draw a picture. */
export async function aiImage(slot: Slot, projectPath: string, signal?: AbortSignal): Promise<OutsideMedia> {
  const { createDefaultImageClients, generateStillById } = await loadCloud()
  const clients = await createDefaultImageClients()
  const query = slot.query ?? ''
  const aspectRatio = `${Math.max(1, Math.round((Number(slot.aspect) || 1) * 100))}:100`
  const { url, blob } = await onceMore(() =>
    generateStillById(PICTURE_MODEL, {
      prompt: listTitle(slot) || query,
      aspectRatio,
      clients,
      local: { signal },
    }),
  )
  const file = blob ?? (await blobAt(url))
  if (url?.startsWith('blob:')) URL.revokeObjectURL(url)
  const picture = file && (await world.media.decode(file))
  const size = { width: picture?.width ?? null, height: picture?.height ?? null }
  picture?.close()
  return { ...(await saved(projectPath, file, 'image')), type: 'image', duration: 0, ...size, title: query }
}

/** Has the generation server make a clip. The film holds its last picture where it is too short. */
export async function aiVideo(slot: Slot, projectPath: string, signal?: AbortSignal): Promise<OutsideMedia> {
  const duration = Math.min(LONGEST_S, Math.max(2, Math.round(Number(slot.seconds) || 3)))
  const aspectRatio = Number(slot.aspect) > 0 && Number(slot.aspect) < 1 ? '9:16' : '16:9'
  const options = { model: CLIP_MODEL, duration, aspectRatio, signal }
  const { url } = await generateVideoWithPolling(slot.query ?? '', options)
  const file = await blobAt(url)
  if (url?.startsWith('blob:')) URL.revokeObjectURL(url)
  return { ...(await saved(projectPath, file, 'video')), type: 'video', duration, title: slot.query ?? '' }
}

/** Has the gateway take the background away. */
export const cutOut: OutsideDeps['cutOut'] = async ({ url }, projectPath) => {
  const picture = url ? await fetch(url) : null
  if (!picture?.ok) throw new Error('Das Bild ist nicht lesbar')
  const { png_b64, width, height } = await cutOutPicture(await base64Of(await picture.blob()))
  if (!png_b64) throw new Error('Es kam kein freigestelltes Bild zurück')
  const file = await (await fetch(`data:image/png;base64,${png_b64}`)).blob()
  return { ...(await saveFile(projectPath, file, 'image')), type: 'image', duration: 0, width, height }
}
