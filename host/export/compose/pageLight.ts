import type { HdrMode } from '@/common/export'
import { filePathOf } from '@/common/media/address'
import type { ExportTimelinePayload } from '@/common/project'
import { readTraits } from '@/host/media'
import { pageTable, paperShades, shadeOf } from './brightColours'
import { BRIGHT, colourFilters } from './colours'

/**
 * Pages show HDR footage darker than paper, so that its lamps have room. For an HDR film they draw all else as dark,
 * and whatever they have made of both is brought back to its light at once. Without such footage nothing changes.
 */
export async function withBrightFootage(
  payload: ExportTimelinePayload,
  /** Files that pages can't show, by the copies that they draw. */
  originals: ReadonlyMap<string, string>,
): Promise<ExportTimelinePayload> {
  const isBright = async (url: string | null) => {
    const original = url && originals.get(filePathOf(url))
    return Boolean(original && (await readTraits(original)).hdr)
  }
  const found = await Promise.all(payload.media.map(({ url }) => isBright(url)))
  if (!found.includes(true)) return payload
  const { canvasSettings, editorState } = payload
  const onGround = <Frame extends { backgroundColor?: string }>(frame: Frame): Frame =>
    frame.backgroundColor ? { ...frame, backgroundColor: shadeOf(frame.backgroundColor) } : frame
  return {
    ...payload,
    canvasSettings: onGround(canvasSettings),
    editorState: { ...editorState, compositions: editorState.compositions?.map(onGround) },
    media: payload.media.map((item, i) => (found[i] ? { ...item, isBright: true } : item)),
    paperShades,
  }
}

/** FFmpeg's filters for pictures of such a page. */
export const pageLight = async (to: HdrMode, folder: string) =>
  colourFilters(await pageTable({ to, folder }), BRIGHT.film, BRIGHT.matrix).join()
