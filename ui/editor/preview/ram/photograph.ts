import { createStore } from '@/common/store'
import { desktop } from '@/host/bridge'
import { animationFrames } from '../frames/presented'

/** How many want the picture without tools, guides and marks, and whole. */
export const barePreviews = createStore(0)

/** Shows nothing but the film's picture while something runs. */
export async function withBarePreview<T>(run: () => Promise<T>): Promise<T> {
  barePreviews.set(barePreviews.get() + 1)
  try {
    return await run()
  } finally {
    barePreviews.set(barePreviews.get() - 1)
  }
}

/** What the preview shows now, texts and blending included; to be called while it is bare. */
export async function photographPreview(): Promise<Blob | null> {
  const container = document.querySelector('[data-preview-container]')
  if (!container) return null
  const { x, y, width, height } = container.getBoundingClientRect()
  if (width < 1 || height < 1) return null
  const answer = await desktop().displayAPI.captureRegion({ x, y, width, height })
  if (!answer.success) throw new Error(answer.error)
  return new Blob([answer.data as Uint8Array<ArrayBuffer>], { type: 'image/png' })
}

const asAddress = (blob: Blob) =>
  new Promise<string>((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(reader.result as string)
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(blob)
  })

/** The preview's present picture as a PNG data address, without tools and marks. Menus over it must have closed. */
export const capturePreviewFrame = (): Promise<string | null> =>
  withBarePreview(async () => {
    await animationFrames(2)
    const picture = await photographPreview()
    return picture && asAddress(picture)
  }).catch((error) => {
    console.warn('[PreviewPanel] The picture could not be taken:', error)
    return null
  })
