import { isRecord, messageOf, textIn } from '@/common/basics'
import { applyDetailsPatch, type ProjectDetails } from '@/common/details'
import { loadProjectDetails } from '@/making/world/details'
import type { AutoBrief } from '../brief'
import type { AutoDeps } from '../deps'
import { loadReferenceImage } from '../manifest'
import { askAboutPictures } from '../reference/items/seen'
import { readName } from '../sheets/known/inherit'

type Folder = NonNullable<AutoBrief['projectFolder']>
type Services = Pick<AutoDeps, 'vision' | 'fs' | 'tell'>

/** The facts of the folder whose world the film lives in; the film can do without. */
export async function readDetails(
  folder: Folder | null | undefined,
  { tell }: Pick<Services, 'tell'>,
): Promise<ProjectDetails | null> {
  if (!folder?.path) return null
  try {
    return await loadProjectDetails(folder)
  } catch (error) {
    const message =
      `Projekt-Details von „${folder.name}“ nicht lesbar — das Video entsteht ohne sie. ${messageOf(error)}`.trim()
    tell({ phase: 'warning', message })
    return null
  }
}

const LOOKS = {
  characters: {
    appearance: '<age, build, face, skin, hair, and by what one knows them again>',
    wardrobe: '<each garment with its colour>',
  },
  places: { description: '<size, materials, colours, and what always stands there>' },
  objects: { description: '<shape, size, material, colours>' },
}

const questionAbout = (name: string, looks: object) =>
  [
    `These pictures show "${name}", and a film is to show the same. Write in German what is seen of "${name}", so that somebody without the pictures draws the same: no mood, no story, nothing of what else is in them, and "" for what isn't seen.`,
    `Answer as strict JSON: ${JSON.stringify(looks)}`,
  ].join('\n')

/**
 * Describes whom a folder has only pictures of, since writers read words; the folder gets none, so that the pictures
 * still count.
 */
export async function withPhotosDescribed(
  details: ProjectDetails,
  folder: Folder,
  { vision, fs, tell }: Services,
): Promise<ProjectDetails> {
  const unseen: string[] = []
  let known = details
  for (const members of ['characters', 'places', 'objects'] as const)
    for (const entry of details[members]) {
      const { id, name, images } = entry
      if (images.length === 0 || ('appearance' in entry ? entry.appearance : entry.description)) continue
      // Those that were added together with the newest.
      const named = images.map(readName)
      const shown = named.filter(({ of }) => of === named.at(-1)!.of)
      const pictures = await Promise.all(
        shown.map(({ image }) => loadReferenceImage(fs, `${folder.path}/${image}`)),
      )
      const seen = pictures.flatMap((picture) => picture?.base64 ?? [])
      const looks = LOOKS[members]
      const question = questionAbout(name, looks)
      const answer = vision && seen.length > 0 ? await askAboutPictures(vision.ask, seen, question) : null
      const words = Object.keys(looks).map((look) => [look, isRecord(answer) ? textIn(answer[look]) : ''])
      if (!words[0]![1]) unseen.push(`„${name}“`)
      // As of somebody who is new, what is written there stays.
      const patch = { ...Object.fromEntries(words), id, name, isKnown: false }
      known = applyDetailsPatch(known, { [members]: [patch] })
    }
  if (unseen.length > 0)
    tell({
      phase: 'warning',
      message: `In den Projekt-Details stehen von ${unseen.join(', ')} nur Bilder, und die konnte sich kein Modell ansehen. Schreib dort dazu, was sie zeigen: Das Skript kennt nur Worte und denkt sich sonst etwas aus.`,
    })
  return known
}
