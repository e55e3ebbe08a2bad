/*
 * Turns a chosen PSD into clips: its layers are read, each picture is kept as a project file or as
 * a data URL, and everything reaches the editor in a single apply call. There the media items go
 * before the action that places the layers. Frame and project folder are read from the editor
 * after the file has been parsed, while the time of the clips comes in with the file. If reading
 * or keeping fails, the promise rejects before anything is applied.
 */
import { actionWith, type EditorAction } from '@/common/editing'
import { canvasOf, type MediaItem } from '@/common/project'
import { persistBlobToProjectPath } from '@/making/world/media'
import type { FileImport } from '@/ui/editor/features'
import { globalToast } from '@/ui/shell/toast'
import { importPsdFile, type PsdFile, type PsdLayer } from './importPsdFile'

const dataUrlOf = (blob: Blob) =>
  new Promise<string>((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(reader.result as string)
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(blob)
  })

/** The layer's picture as a file of the project; without a project it travels in the clip itself. */
async function keep({ picture, name, width, height }: PsdLayer, folder: string | null) {
  const kept = await persistBlobToProjectPath(folder, picture, 'image', 'psd-layer')
  if (!kept) return { dataUrl: await dataUrlOf(picture) }
  const { id, url } = kept
  const facts = { name, width, height, size: picture.size, thumbnail: url }
  const item: MediaItem = { ...kept, ...facts, assetUUID: id, type: 'image' }
  return { dataUrl: url, mediaId: id, item }
}

/** Where a layer lies in the frame: pictures larger than it are fitted in, smaller ones keep their size. */
function fittedInto(frame: { width: number; height: number }, psd: PsdFile) {
  // The 1 keeps small files from being enlarged. In a frame of 1920 × 1080, a PSD of 3840 × 1080
  // gets min(1, 0.5, 1) = 0.5, so it lies there as 1920 × 540 with left 0 and top 270.
  const factor = Math.min(1, frame.width / psd.width, frame.height / psd.height)
  const left = (frame.width - psd.width * factor) / 2
  const top = (frame.height - psd.height * factor) / 2
  return ({ x, y, width, height }: PsdLayer) => ({
    x: left + x * factor,
    y: top + y * factor,
    width: width * factor,
    height: height * factor,
  })
}

/** Lays every layer of a PSD on a track of its own. */
export const placePsd: FileImport['run'] = async ({ content, start: time }, editor) => {
  const psd = await importPsdFile(content)
  if (psd.layers.length === 0) throw new Error('Die Datei enthält keine Ebenen mit Bildern.')
  const frame = canvasOf(editor.getState())
  const rectOf = fittedInto(frame, psd)
  const folder = editor.view.get().currentProjectPath
  const layers = []
  const media: EditorAction[] = []
  for (const layer of psd.layers) {
    // The item is split off for the media list; the clip gets dataUrl and, with a project,
    // mediaId.
    const { item, ...kept } = await keep(layer, folder)
    if (item) media.push(actionWith('ADD_MEDIA', item))
    const { name, opacity, blendMode, visible } = layer
    layers.push({ name, opacity, blendMode, visible, ...rectOf(layer), ...kept })
  }
  const placing = { layers, time, compositionWidth: frame.width, compositionHeight: frame.height }
  editor.apply([...media, actionWith('IMPORT_PSD_LAYERS', placing)], { label: 'PSD importiert', apart: true })
  if (psd.lost.length > 0) globalToast.warning(`Nicht übernommen: ${psd.lost.join(', ')}`)
}
