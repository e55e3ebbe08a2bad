/*
 * Saves a card of a finished run as a library item. `saveFromRun` checks the ref, has a draft
 * built for its kind, saves it and then clears temporary video copies. The drafts read the run's
 * parts from what was kept locally or from the gateway, and look for videos on disk before
 * fetching them. The main part must be readable, whereas a plan's example, videos and analyses may
 * be missing and are then left out.
 */
import { fileNameOf, listIn, oneLine, recordIn } from '@/common/basics'
import type { LibraryFile, LibraryItemDraft } from '@/host/bridge'
import { analysisText } from './content'
import { readRunPart } from './keep'
import { saveItem } from './library'
import { analysisPart } from './refs'
import { isFile, removeCopies, thumbnailFromPath, videoOfPart } from './runParts'
import type { RunStore, SavedItem, SavedKind, SaveRef } from './types'

const NAME_LETTERS = 60

/**
 * Narrows a ref to one kind with a run id. `isOf` tests only the kind, so the id must have been
 * checked before, as `saveFromRun` does.
 */
type Found<Kind> = Extract<SaveRef, { kind: Kind }> & { requestId: string }
type Draft = LibraryItemDraft & { kind: SavedKind }

/**
 * An empty prompt falls back to the start of the run id: `run-12345` gives `run-1234`.
 */
const shortened = (prompt: string, requestId: string) =>
  oneLine(prompt).slice(0, NAME_LETTERS) || requestId.slice(0, 8)
const asText = (value: unknown) => (typeof value === 'string' ? value : '')
/**
 * Marks a part as optional: its failure becomes null instead of ending the save.
 */
const orNull = <T>(work: Promise<T>): Promise<T | null> => work.catch(() => null)

async function analysisDraft(
  { kind, requestId, part, videoPath, fileName, prompt }: Found<'reference_analysis' | 'target_analysis'>,
  store: RunStore,
): Promise<Draft> {
  // Read before the video, so that a missing analysis fails before any copy is written.
  const envelope = await readRunPart(requestId, part, store)
  const path = await videoOfPart(videoPath, requestId, part, store)
  // The original path comes before `path`, which may be a temporary copy with a generated name.
  const name = fileName || fileNameOf(videoPath || path)
  return {
    kind,
    name: `${kind === 'reference_analysis' ? 'Referenz' : 'Ziel'}: ${name}`,
    payload: JSON.stringify(envelope),
    files: [{ role: 'video', path, uploadName: name }],
    thumbnail: await thumbnailFromPath(path),
    summary: analysisText(envelope),
    source: { requestId, part, prompt },
  }
}

async function planDraft(ref: Found<'editing_plan'>, store: RunStore): Promise<Draft> {
  const { requestId, referencePath, targetPaths, uploadNames, project, outputPath } = ref
  // Not wrapped in `orNull`: without the plan itself there is nothing to save.
  const plan = await readRunPart(requestId, 'plan', store)
  const { saved_from: from, editing_plan: edit } = recordIn(plan)
  const { targets, prompts } = recordIn(from)
  const known = listIn(targets)

  const files: LibraryFile[] = []
  const reference = await orNull(readRunPart(requestId, 'reference', store))
  // The example's video is looked for only when its analysis was found.
  const example = reference ? await orNull(videoOfPart(referencePath, requestId, 'reference', store)) : null
  if (example)
    files.push({
      role: 'reference_video',
      path: example,
      uploadName: fileNameOf(referencePath || example),
    })
  const analyses: unknown[] = []
  // Takes the longer of both lists and tries at least one video. With no paths but two known
  // targets it asks for `target` and `target-2`.
  for (let at = 0; at < Math.max(targetPaths.length, known.length, 1); at++) {
    const part = analysisPart('target_analyzed', at + 1)
    const path = await orNull(videoOfPart(targetPaths[at], requestId, part, store))
    // May be null without a path, but it is used only where `path` is set.
    const uploadName = uploadNames[at] || asText(recordIn(known[at]).filename) || (path && fileNameOf(path))
    if (path) files.push({ role: 'target_video', path, uploadName: uploadName! })
    const analysis = await orNull(readRunPart(requestId, part, store))
    if (analysis) analyses.push(analysis)
  }
  // The picture comes from the finished film if it still exists, else from the first target video
  // found.
  const shown =
    outputPath && (await isFile(outputPath))
      ? outputPath
      : files.find(({ role }) => role === 'target_video')?.path
  // `shown` may also be a target video, which must not be filed as the finished film.
  if (shown && shown === outputPath) files.push({ role: 'edited_video', path: shown })

  // An empty prompt in the ref is replaced by the last one recorded in the plan.
  const prompt = ref.prompt || asText(listIn(prompts).at(-1))
  return {
    kind: 'editing_plan',
    name: `Schnittplan: ${shortened(prompt, requestId)}`,
    payload: JSON.stringify(plan),
    reference: reference ? JSON.stringify(reference) : null,
    targets: analyses.length > 0 ? JSON.stringify(analyses) : null,
    files,
    thumbnail: shown ? await thumbnailFromPath(shown) : null,
    summary: asText(recordIn(edit).plan),
    source: { requestId, part: 'plan', prompt },
    project: project?.path ? project : null,
  }
}

/**
 * The director's decisions go into the pack under the key that `directorSeed` reads later,
 * replacing any that the pack already has.
 */
async function styleDraft(ref: Found<'editing_style'>, store: RunStore): Promise<Draft> {
  const { requestId, name, prompt, decisions, outputPath } = ref
  const pack = await readRunPart(requestId, 'style', store)
  return {
    kind: 'editing_style',
    name: `Stil: ${name || shortened(prompt, requestId)}`,
    payload: JSON.stringify(decisions ? { ...(pack as object), director_decisions: decisions } : pack),
    thumbnail: outputPath && (await isFile(outputPath)) ? await thumbnailFromPath(outputPath) : null,
    summary: asText(recordIn(pack).document),
    source: { requestId, part: 'style', prompt },
  }
}

const isOf = <Kind extends SavedKind>(ref: SaveRef, ...kinds: Kind[]): ref is Found<Kind> =>
  (kinds as string[]).includes(ref.kind)

function draftOf(ref: SaveRef, store: RunStore): Promise<Draft> {
  if (isOf(ref, 'editing_plan')) return planDraft(ref, store)
  if (isOf(ref, 'editing_style')) return styleDraft(ref, store)
  if (isOf(ref, 'reference_analysis', 'target_analysis')) return analysisDraft(ref, store)
  throw new Error(`unbekannte Art: ${(ref as SaveRef).kind}`)
}

export async function saveFromRun(ref: SaveRef, store: RunStore): Promise<SavedItem> {
  if (!globalThis.desktopApi) throw new Error('Speichern geht nur in der Desktop-App.')
  if (!ref.requestId) throw new Error('Diese Karte gehört zu keinem fertigen Lauf.')
  const draft = await draftOf(ref, store)
  // Copies must last until the library has answered, and go whether it saved or failed.
  // `removeCopies` goes by the file name's prefix, so people's own videos stay.
  const item = await saveItem(draft).finally(() => removeCopies((draft.files ?? []).map(({ path }) => path)))
  // The kept style is dropped only after a successful save, so a failed one can be tried again. An
  // error in this cleanup does not undo the save.
  if (ref.kind === 'editing_style')
    void globalThis.desktopApi.library.pendingDelete(ref.requestId, 'style').catch(() => {})
  return item
}
