/*
 * Boils the analysed people and things of a reference film down to a list in which each stands
 * once. People pass through four steps: choosing candidates, cutting a frame of each, merging by
 * pictures those who neither speak nor have a name, and one question that names the rest. Things
 * take a path of their own, with one question and then a comparison of names. Where a service or
 * an answer is lacking, a step goes on with what the analysis gave.
 */
import { recordIn, textIn } from '@/common/basics'
import { unlessStopped } from '@/making/model'
import type { CensusPerson, ReferenceCensus, ReferenceItem, ReferenceStory } from '@/making/script'
import type { AutoDeps, VisionServices } from '../deps'
import type { AskJson } from '../transport'
import { type Candidate, castCandidates } from './candidates'
import { dedupeItemsByName, itemMergePrompt, mergedItemsFromAnswer } from './items'
import { castNamingPrompt, type RealPeople } from './naming'

interface Pictured {
  label: string
  /** Base64; nothing when it could not be cut. */
  frame: string | null
}

/** Which of the known people somebody is, by their pictures; null for somebody new. */
async function findSamePerson(
  candidate: Pictured,
  known: readonly Pictured[],
  ask?: VisionServices['ask'] | null,
): Promise<string | null> {
  // Those without a frame go before the pictures are numbered, as the answer is an index into this
  // list and not into `known`.
  const shown = known.filter(({ frame }) => frame)
  if (!ask || !candidate.frame || shown.length === 0) return null
  const last = shown.length + 1
  const question = [
    `Picture 1 shows one person of a film. Pictures 2-${last} show other people of the same film.`,
    'Is the person in picture 1 the SAME person as the one in one of the other pictures: the same face, hair and clothes, perhaps from another angle, further away or partly turned away?',
    'Answer as strict JSON only: {"same": picture number, or 0 if nobody}',
  ].join('\n')
  const images = [candidate.frame, ...shown.map(({ frame }) => frame!)]
  const answer = await ask({ images, question, label: 'Besetzung', deep: true }).catch(unlessStopped(null))
  // Reads the number also when it is quoted or has prose around it. The candidate is picture 1, so
  // 3 means shown[1]; 0, 1 and numbers beyond the end hit no entry and give null.
  const picture = Number(/"same"\s*:\s*"?(\d+)/.exec(answer?.answer ?? '')?.[1] ?? 0)
  return shown[picture - 2]?.label ?? null
}

interface CensusRequest extends Pick<AutoDeps, 'extractFrameAt'> {
  story: ReferenceStory
  sourcePath?: string | null
  ask?: VisionServices['ask'] | null
  askJson?: AskJson | null
  worldCtx?: RealPeople | null
  items?: readonly ReferenceItem[]
  throwIfCancelled?: () => void
  onNotice?: (text: string) => void
}

type Seen = Candidate & { frame: string | null; also: string[] }

async function picturesOf(candidates: readonly Candidate[], request: CensusRequest): Promise<Seen[]> {
  const { sourcePath, extractFrameAt, throwIfCancelled } = request
  const seen: Seen[] = []
  for (const candidate of candidates) {
    let frame: string | null = null
    if (sourcePath && extractFrameAt) {
      throwIfCancelled?.()
      // castCandidates has left out people without a view, which is what permits the "!" here.
      const { t, box } = candidate.person.view!
      const picture = await extractFrameAt(sourcePath, t, { box }).catch(unlessStopped(null))
      frame = picture?.base64 || null
    }
    seen.push({ ...candidate, frame, also: [] })
  }
  return seen
}

/** Everybody once, however often the analysis has counted them. */
async function distinctPeople(seen: readonly Seen[], request: CensusRequest): Promise<Seen[]> {
  // These are what the others are compared with. They are not compared with each other, so two
  // named people are never merged here.
  const known = seen.filter(({ speaks, named }) => speaks || named)
  const merged = new Set<Seen>()
  for (const candidate of seen) {
    if (known.includes(candidate)) continue
    request.throwIfCancelled?.()
    const label = await findSamePerson(candidate, known, request.ask)
    const same = known.find((one) => one.label === label)
    if (!same) continue
    // The merged label is kept, since a script may refer to this person by it: addCensusEntities
    // looks for both.
    same.also.push(candidate.label)
    merged.add(candidate)
    request.onNotice?.(
      `${candidate.person.name || candidate.label} ist dieselbe Person wie ${same.person.name || same.label}.`,
    )
  }
  return seen.filter((candidate) => !merged.has(candidate))
}

type Answers = Readonly<Record<string, unknown>>
const answersIn = (answer: unknown, member: string): Answers => recordIn(recordIn(answer)[member])

const askOrNull = async (askJson: AskJson, question: Parameters<AskJson>[0]) =>
  askJson(question).catch(unlessStopped(null))

async function named(people: readonly Seen[], request: CensusRequest): Promise<CensusPerson[]> {
  const { story, askJson, worldCtx } = request
  // Only people without a real name are put into the question; if there are none, it is not asked
  // at all.
  const nameless = people.filter((one) => !one.named).map(({ person }) => person)
  const answer =
    nameless.length > 0 && askJson
      ? await askOrNull(askJson, castNamingPrompt({ people: nameless, story, worldCtx }))
      : null
  const [names, roles] = [answersIn(answer, 'names'), answersIn(answer, 'roles')]
  // The model may use the label or the current name as its key; the label wins.
  const find = (answers: Answers, { label, person }: Seen) => textIn(answers[label] ?? answers[person.name])
  // A name from the analysis stays even if the answer has another one. "Figure 1" becomes "Herald"
  // if the answer says so, and remains "Figure 1" if it says nothing.
  return people.map((one) => {
    const { person, label, speaks, leads, also } = one
    return {
      label,
      name: (!one.named && find(names, one)) || person.name,
      role: find(roles, one),
      looks: person.looks.trim(),
      speaks,
      leads,
      also,
    }
  })
}

async function countedItems(request: CensusRequest): Promise<ReferenceItem[]> {
  const { items = [], askJson, story } = request
  if (items.length === 0) return []
  const opening = story.text.split('\n').slice(0, 6).join(' ')
  const answer = askJson && (await askOrNull(askJson, itemMergePrompt(items, opening)))
  // Without a usable answer this is empty, and the things go on as they were seen.
  const merged = mergedItemsFromAnswer(items, answer)
  // Filtered after the merging, because views add up: two entries of one thing with the views [1]
  // and [2] have two together and stay, while each alone would go. What is held or worn needs just
  // one.
  return dedupeItemsByName(merged.length > 0 ? merged : items).filter(
    ({ views, role }) => views.length >= 2 || role === 'held' || role === 'worn',
  )
}

/** Who and what of a reference film matters for the new one, each once and by a name. */
export async function censusReferenceCast(request: CensusRequest): Promise<ReferenceCensus> {
  const seen = await picturesOf(castCandidates(request.story), request)
  const people = await named(await distinctPeople(seen, request), request)
  return { people, items: await countedItems(request) }
}
