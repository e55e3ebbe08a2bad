import { normalizeProjectDetails, type ProjectDetails } from '@/common/details'
import type { StyleBible } from '../records'

const PHYSICS_NEGATIVES =
  'impossible physics, floating objects, melting or morphing bodies, extra limbs, objects passing through each other, sliding feet'

const PHYSICS = 'Realistic physics: real weight, gravity and contact.'
const WORLD = new RegExp(` ?(?:(?:Time|Place|Technology|World rules): .*)?${PHYSICS}$`, 's')

/** As it was before it was set in a world: the next film may play in another year. */
export const withoutWorld = (style: StyleBible): StyleBible => ({
  ...style,
  look: style.look.replace(WORLD, ''),
  negative: style.negative.split(PHYSICS_NEGATIVES)[0]!.replace(/, $/, ''),
})

/** A look that belongs to the project's world: its time, its place, and gravity. */
export function groundStyleInWorld(
  given: StyleBible,
  details: ProjectDetails | null | undefined,
): StyleBible {
  if (!details) return given
  const style = withoutWorld(given)
  const { period, year, place, technology, rules } = normalizeProjectDetails(details).world
  const world = [
    period && `Time: ${period}${year && ` (${year})`}`,
    place && `Place: ${place}`,
    technology && `Technology: ${technology}`,
    rules.length > 0 && `World rules: ${rules.join(' ')}`,
  ]
    .filter(Boolean)
    .join('. ')
    .replace(/\.+$/, '')
  return {
    ...style,
    look: [style.look, world && `${world}.`, PHYSICS].filter(Boolean).join(' '),
    negative: [style.negative, PHYSICS_NEGATIVES, period && 'anachronisms, objects from another era']
      .filter(Boolean)
      .join(', '),
  }
}
