/**
 * Builds the prompt for a model that receives pictures along with the words, so that it knows what
 * to take from each. Pictures are sorted by role into style, layout and material, and those
 * without a known role show people or things whose look must be kept. The wording then depends on
 * which groups are present, on how many pictures there are and on whether a label speaks of a
 * change. What is to be drawn stands last in each case.
 */
export type ReferenceRole = 'style' | 'layout' | 'material'

const STYLE =
  'STYLE ONLY — a frame of the reference film. Copy its light (direction, softness, colour temperature, how dark the shadows fall), its colour grade, lens and depth of field and level of realism, but keep the picture clean and sharp — no grain, no noise, no blur. Take no person, face, object, place or layout from it.'
const LAYOUT =
  'Its camera position, framing and the place and size of everything in it are exact; draw it in full realistic materials.'
const MATERIAL = 'Take materials, colours and light from it, not its camera view.'
const KEEP_ONE =
  'Keep that appearance identical — same face, same build, same clothing, same colours and materials.'
const KEEP_ALL =
  'Use them as the exact source of truth: keep every identity, every material and every colour they show unchanged.'
const KEEP_REST =
  'Keep every identity, every material and every colour they show, but for what is told to be otherwise, or different by now: that looks as told, not as shown.'
const ONLY_ONE =
  'The attached image shows the character or object below exactly as it must look. Keep that appearance identical — same face, same build, same clothing, same colours and materials — and draw this new shot:'

const spaced = (...parts: string[]) => parts.filter(Boolean).join(' ')

/** In the label of a picture: something isn't as it shows. */
const CHANGED = /\bnow\b|\botherwise\b|\bas told\b/

/** Tells a model what each attached picture is for, ahead of what it shall draw. */
export function withReferenceInstruction(
  prompt: string,
  labels: readonly string[],
  roles: readonly (ReferenceRole | null | undefined)[] = [],
): string {
  // Numbers are given before the grouping, so "Image 3" still means the third attached picture
  // when the text names it first.
  const pictures = labels.map((label, index) => ({
    name: `Image ${index + 1}`,
    entry: `Image ${index + 1}: ${label}.`,
    role: roles[index],
  }))
  const entriesOf = (role: ReferenceRole) => pictures.filter((picture) => picture.role === role)
  const listed = (group: typeof pictures, more: string) =>
    group.length > 0 ? spaced(...group.map(({ entry }) => entry), more) : ''

  const styles = entriesOf('style')
  const style = styles.length > 0 ? `${styles.map(({ name }) => name).join(' and ')}: ${STYLE}` : ''
  const layout = listed(entriesOf('layout'), LAYOUT)
  const material = listed(entriesOf('material'), MATERIAL)
  const known: readonly unknown[] = ['style', 'layout', 'material']
  // A missing, null or unknown role ends up here, so no picture goes unmentioned in the sorting.
  const people = pictures.filter(({ role }) => !known.includes(role))
  const identities = listed(people, '')

  // One such label is enough. "Mia, now with short hair" would contradict an order to keep
  // everything identical, so the text that allows told changes is used.
  const isChanged = labels.some((label) => CHANGED.test(label))

  // The order of these cases matters: layout or material wins over all others, and the sentences
  // about keeping an appearance are then left out.
  if (layout || material) return `${spaced(layout, material, identities, style)} Draw this:\n${prompt}`
  if (people.length === 0) return `${style}\nDraw this:\n${prompt}`
  // A single picture needs no number, and its label is not repeated either.
  if (pictures.length === 1 && !isChanged) return `${ONLY_ONE}\n${prompt}`
  const keep = isChanged ? KEEP_REST : people.length === 1 ? KEEP_ONE : KEEP_ALL
  return `${spaced(identities, keep, style)} Draw this new shot:\n${prompt}`
}
