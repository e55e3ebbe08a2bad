import type { SavedGraphic } from '@/common/graphics'
import { filePathOf, inNewPlace, withTexts } from '@/common/media'
import { loadProjectPayload } from '@/common/project'
import { orThrow } from '@/common/results'
import { desktop } from '@/host/bridge'
import { registerFile } from '../media'
import { currentProject } from './currentProject'

/** A graphic in another project, with pictures of its own there: the former may go, or not come to the next computer. */
export async function withOwnPictures<Graphic>(doc: Graphic, from: string, to: string): Promise<Graphic> {
  const { assetAPI, fs } = desktop()
  const pictures = new Map<string, string>()
  const moved = withTexts(doc, (text) => {
    const own = inNewPlace(text, from, to)
    if (own !== text) pictures.set(filePathOf(own), filePathOf(text))
    return own
  })
  for (const [own, picture] of pictures) {
    // One that is lost is missing in both, and the rest is seen.
    if ((await fs.exists(own)).exists || !(await fs.exists(picture)).exists) continue
    orThrow(await fs.copyFile(picture, own))
    const { id } = await registerFile(to, own, 'image')
    // Nobody chooses it among the media, and it goes with what shows it.
    orThrow(await assetAPI.update(to, id, { removed: true }))
  }
  return moved
}

/** A graphic as the film takes it in. */
export async function loadSavedGraphic(path: string, film = currentProject.get()): Promise<SavedGraphic> {
  const { timeline } = orThrow(await desktop().timelineAPI.load(path))
  const { editorExtensions, ...file } = loadProjectPayload(timeline)
  const doc = editorExtensions?.graphicDocument
  return { ...file, graphicDocument: film ? await withOwnPictures(doc, path, film.path) : doc }
}
