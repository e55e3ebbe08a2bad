import { createStore } from '@/common/store'
import { desktop } from '@/host/bridge'
import { animationFrames } from '../frames/presented'

/** How many want the picture without tools, guides and marks, and whole. */
export const barePreviews = createStore(0)

/** Whether titles are to be left out of it: their white is no colour of the film. */
export const untitledPreview = createStore(false)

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
export async function photographPreview(): Promise<ImageBitmap | null> {
  const container = document.querySelector('[data-preview-container]')
  if (!container) return null
  const { x, y, width, height } = container.getBoundingClientRect()
  if (width < 1 || height < 1) return null
  const answer = await desktop().displayAPI.captureWindow()
  if (!answer.success) throw new Error(answer.error)
  const picture = new Blob([answer.data as Uint8Array<ArrayBuffer>], { type: 'image/png' })
  const [left, top, right, bottom] = [x, y, x + width, y + height].map((side) =>
    Math.round(side * devicePixelRatio),
  ) as [number, number, number, number]
  return createImageBitmap(picture, left, top, right - left, bottom - top)
}

function asAddress(picture: ImageBitmap): string {
  const canvas = document.createElement('canvas')
  canvas.width = picture.width
  canvas.height = picture.height
  canvas.getContext('bitmaprenderer')!.transferFromImageBitmap(picture)
  return canvas.toDataURL('image/png')
}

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

/** The same to compare colours with. */
export async function captureReference(): Promise<string | null> {
  untitledPreview.set(true)
  try {
    return await capturePreviewFrame()
  } finally {
    untitledPreview.set(false)
  }
}
