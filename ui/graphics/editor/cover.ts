import { mayFail } from '@/common/basics'
import { fitWithin } from '@/common/geometry'
import { asGraphicDocument, findComp, getGraphicExportMeta } from '@/common/graphics'
import { desktop } from '@/host/bridge'
import { currentProject } from '@/making/world/projects'
import { toJpeg } from '@/ui/pictures'
import { loadProjects } from '@/ui/projects'
import { drawGraphicPicture } from '@/ui/render/graphics'

const LONGER_SIDE = 640

/** A comment in the file tells a picture of ours from one that the user has chosen, in copies as well. */
const OWN = `data:image/jpeg;base64,${btoa('\xff\xd8\xff\xfe\0\x0bown-cover')}`

/** The comment follows on the two bytes that every JPEG starts with. */
const marked = (picture: string) => OWN + btoa(atob(picture.slice(picture.indexOf(',') + 1)).slice(2))

/** Older versions noted the length of their picture. */
const isOwn = (projectPath: string, picture: string) =>
  picture.startsWith(OWN) || String(picture.length) === localStorage.getItem(`gfx.cover.${projectPath}`)

let last: unknown = null

/** The picture on a graphic's card: the middle of what is to be seen, when all that moves in has arrived. */
export async function keepCover(projectPath: string, document: unknown) {
  const doc = asGraphicDocument(document)
  const film = getGraphicExportMeta(doc)
  if (!doc || !film || doc === last) return
  last = doc
  const { projectAPI } = desktop()
  await mayFail('[Graphic] No cover:', async () => {
    const old = await projectAPI.getThumbnail(projectPath)
    if (old.success && !isOwn(projectPath, old.dataUrl)) return
    const ends = findComp(doc, film.compId)!.layers.map(({ outPoint }) => outPoint)
    const middle = (film.startTick + Math.min(film.endTick, Math.max(film.startTick, ...ends))) / 2
    const size = fitWithin(film.width, film.height, LONGER_SIDE)
    const canvas = await drawGraphicPicture(doc, middle, size)
    const picture = canvas && toJpeg(canvas, size.width, size.height, 0.85)
    if (!picture || last !== doc) return
    const answer = await projectAPI.setThumbnail(projectPath, marked(picture))
    if (!answer.success) console.warn('[Graphic] No cover:', answer.error)
    // Whoever left meanwhile sees the home page, with the picture of before.
    else if (currentProject.get()?.path !== projectPath) await loadProjects()
  })
}
