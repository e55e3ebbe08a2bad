import { counted } from '@/common/basics'
import type { Picture } from '@/common/media'
import { type Entity, type ReferenceItem, sceneFrameForPlaceName } from '@/making/script'
import { labelled } from '../../prompts/words'
import { faceShareAt, referenceItemNamed } from '../../reference/items'
import { describeEntity } from '../known/photos'
import { atSecond, type Film } from './film'

/** A face that takes so much of a picture hides what is around it. */
const HIDING = 0.12

const itemInWords = ({ name, what, usedBy, look }: ReferenceItem): string =>
  `${name}${labelled(', ', what)}${labelled(' (', usedBy, ')')}${labelled(': ', look)}.`

/** How the things of the film look there, from up to a few sides. */
export async function readThings(
  film: Film,
  things: readonly Entity[],
  notes: string[],
): Promise<Record<string, Picture[]>> {
  const { story, ctl } = film
  const run = ctl.state()
  const items = run.storyboard!.referenceItems ?? run.referenceItems ?? []
  const looks: Record<string, Picture[]> = {}
  for (const thing of things) {
    const { id, name, descriptor } = thing
    const item = referenceItemNamed(items, name)
    if (item && !descriptor.includes(item.name))
      await describeEntity(ctl, id, `${itemInWords(item)} ${descriptor}`.trim())
    const first = item?.bestView ?? sceneFrameForPlaceName(story, thing)?.t
    const times = [...(first === undefined ? [] : [first]), ...(item?.views ?? [])]
    const used = new Set<number>()
    const pictures: Picture[] = []
    for (const t of times) {
      const shot = story.shots.find(({ start, end }) => t >= start && t <= end)?.start ?? t
      // Its best view may have a face beside it; the further ones needn't.
      if (used.has(shot) || (t !== first && faceShareAt(story, t) >= HIDING)) continue
      const picture = await film.frameAt(t, `${name} (bei ${atSecond(t)})`, notes)
      if (!picture) continue
      used.add(shot)
      pictures.push(picture)
    }
    if (pictures.length > 0) looks[id] = pictures
  }
  const found = Object.keys(looks).length
  if (found > 0)
    film.tell(
      `${counted(found, 'Gegenstand wird', 'Gegenstände werden')} aus Bildern der Referenz gezeichnet.`,
    )
  return looks
}
