import { isRecord, textIn } from '@/common/basics'
import { applyDetailsPatch, type ProjectDetails } from '@/common/details'
import { updateProjectDetails } from '@/making/world/details'
import type { AutoBrief } from '../brief'
import type { AutoDeps } from '../deps'
import { loadReferenceImage } from '../manifest'
import { askAboutPictures } from '../reference/items/seen'
import { readName } from '../sheets/known/inherit'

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
    `These pictures show "${name}", whom a film is to show as well. Write in German what is seen of "${name}", so that somebody without the pictures draws the same: no mood, no story, nothing of what else is in them, and "" for what isn't seen.`,
    `Answer as strict JSON: ${JSON.stringify(looks)}`,
  ].join('\n')

/** Whoever writes a film reads words: who has only pictures in the folder gets theirs after those, for good. */
export async function withPhotosDescribed(
  details: ProjectDetails,
  folder: NonNullable<AutoBrief['projectFolder']>,
  { vision, fs, tell }: Pick<AutoDeps, 'vision' | 'fs' | 'tell'>,
): Promise<ProjectDetails> {
  const unseen: string[] = []
  let known = details
  for (const members of ['characters', 'places', 'objects'] as const)
    for (const { id, name, images, ...entry } of details[members]) {
      const written = new Map<string, unknown>(Object.entries(entry))
      const looks = Object.keys(LOOKS[members])
      if (images.length === 0 || written.get(looks[0]!)) continue
      // Those that were added together with the newest.
      const named = images.map(readName)
      const shown = named.filter(({ of }) => of === named.at(-1)!.of)
      const pictures = await Promise.all(
        shown.map(({ image }) => loadReferenceImage(fs, `${folder.path}/${image}`)),
      )
      const seen = pictures.flatMap((picture) => picture?.base64 ?? [])
      const answer =
        vision && seen.length > 0
          ? await askAboutPictures(vision.ask, seen, questionAbout(name, LOOKS[members]))
          : null
      const words = looks.map((look) => [
        look,
        isRecord(answer) && !written.get(look) ? textIn(answer[look]) : '',
      ])
      if (words[0]![1]) {
        const patch = { [members]: [{ ...Object.fromEntries(words), id, name }] }
        known = await updateProjectDetails(folder, patch).catch(() => applyDetailsPatch(known, patch))
      } else unseen.push(`„${name}“`)
    }
  if (unseen.length > 0)
    tell({
      phase: 'warning',
      message: `In den Projekt-Details stehen von ${unseen.join(', ')} nur Bilder, und die konnte sich kein Modell ansehen. Schreib dort dazu, was sie zeigen: Das Skript kennt nur Worte und denkt sich sonst etwas aus.`,
    })
  return known
}
