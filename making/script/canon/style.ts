import { normalizeProjectDetails, type ProjectDetails } from '@/common/details'
import type { StyleBible } from '../records'

const PHYSICS_NEGATIVES =
  'impossible physics, floating objects, melting or morphing bodies, extra limbs, objects passing through each other, sliding feet'

const PHYSICS = 'Realistic physics:'

/** A look that belongs to the project's world: its time, its place, and gravity. */
export function groundStyleInWorld(
  style: StyleBible,
  details: ProjectDetails | null | undefined,
): StyleBible {
  if (!details || style.look.includes(PHYSICS)) return style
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
    look: [style.look, world && `${world}.`, `${PHYSICS} real weight, gravity and contact.`]
      .filter(Boolean)
      .join(' '),
    negative: [style.negative, PHYSICS_NEGATIVES, period && 'anachronisms, objects from another era']
      .filter(Boolean)
      .join(', '),
  }
}
