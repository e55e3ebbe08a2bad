import type { ReferenceStory } from '@/making/script'

const LEADS_FROM = 0.2
const LEAD_SHOTS = 2
const PLACEHOLDER = /^(?:figure|voice|person)\s+[a-z0-9]{1,3}\d*$/i

/** "Figure 3" is no name. */
export const isPlaceholderName = (name: string): boolean => PLACEHOLDER.test(name.trim())

/** In how many shots each face is the largest. */
function leadShotCounts({ shots }: Pick<ReferenceStory, 'shots'>): Map<string, number> {
  const leads = new Map<string, number>()
  for (const { faces = {} } of shots) {
    const shares = Object.entries(faces)
    if (shares.length === 0) continue
    const [label, share] = shares.reduce((largest, one) => (one[1] > largest[1] ? one : largest))
    if (share >= LEADS_FROM) leads.set(label, (leads.get(label) ?? 0) + 1)
  }
  return leads
}

/** The people of a film who may matter: they speak, have a name, or fill the picture more than once. */
export function castCandidates(story: Pick<ReferenceStory, 'people' | 'shots'>) {
  const counts = leadShotCounts(story)
  return story.people.flatMap((person) => {
    const { label, name, view, voiceClip } = person
    if (!label || !view) return []
    const leads = counts.get(label) ?? 0
    const speaks = (voiceClip?.seconds ?? 0) > 0
    const named = name.trim() !== '' && !isPlaceholderName(name)
    return speaks || named || leads >= LEAD_SHOTS ? [{ person, label, speaks, named, leads }] : []
  })
}

export type Candidate = ReturnType<typeof castCandidates>[number]
