import type { ChatMessage, MessageOf, StoredAttachment } from '@/making/chat/messages'
import { type SaveRef, saveRefFor, uniqueUploadNames } from '@/making/chat/saved'

type Step = MessageOf<'pro_step'>

const SAVEABLE = new Set(['reference_analyzed', 'target_analyzed', 'editing_plan'])
const isBare = (message: ChatMessage): message is Step =>
  message.role === 'pro_step' && SAVEABLE.has(message.eventName ?? '') && !message.saveRef

/** The film is made after the plan was written down. */
const lacksFilm = ({ saveRef }: Step): boolean => saveRef?.kind === 'editing_plan' && !saveRef.outputPath

/** What came of the request that a step belongs to. */
function afterwards(messages: readonly ChatMessage[], from: number) {
  const end = messages.findIndex(({ role }, at) => at > from && role === 'user')
  const own = messages.slice(from, end < 0 ? undefined : end)
  const plan = own.find(
    (message): message is Step =>
      message.role === 'pro_step' && message.eventName === 'editing_plan' && Boolean(message.text?.trim()),
  )
  return {
    runId: own.map((message) => ('proRequestId' in message ? message.proRequestId : null)).find(Boolean),
    film:
      own.findLast((message) => message.role === 'pro_video' && message.outputPath) ??
      own.find((message) => message.role === 'pro_video'),
    planText: plan?.text,
  }
}

const hasBoth = (attachments: readonly StoredAttachment[]) =>
  (['reference', 'target'] as const).every((slot) => attachments.some((one) => one.slot === slot))

function withFilm(ref: SaveRef, film: ChatMessage | undefined): SaveRef {
  if (ref.kind !== 'editing_plan' || film?.role !== 'pro_video') return ref
  const { localProject: place, outputPath = null } = film
  const project = place ? { path: place.path, id: place.id ?? null } : (ref.project ?? null)
  return { ...ref, project, outputPath }
}

/** Steps of chats from before they could be saved get what saving needs; the same list when none does. */
export function backfillSaveRefs(messages: readonly ChatMessage[]): readonly ChatMessage[] {
  const isWhole = (message: ChatMessage) =>
    message.role !== 'pro_step' || !(isBare(message) || lacksFilm(message))
  if (messages.every(isWhole)) return messages
  let prompt = ''
  let attachments: readonly StoredAttachment[] = []
  let targets = 0
  return messages.map((message, at) => {
    if (message.role === 'user') {
      prompt = message.text ?? ''
      const own = message.attachments ?? []
      // What comes later by itself was added to the videos that are there.
      if (attachments.length === 0 || hasBoth(own)) attachments = own
      targets = 0
    }
    if (message.role === 'pro_step' && lacksFilm(message)) {
      const film = messages.findLast(
        (later) =>
          later.role === 'pro_video' &&
          Boolean(later.outputPath) &&
          later.proRequestId === message.saveRef!.requestId,
      )
      return film ? { ...message, saveRef: withFilm(message.saveRef!, film) } : message
    }
    if (!isBare(message)) return message
    const eventName = message.eventName!
    const index = eventName === 'target_analyzed' ? ++targets : 1
    const { runId, film, planText } = afterwards(messages, at)
    const own = attachments.filter(({ slot }) => slot === 'target')
    const uploadNames = uniqueUploadNames(own.map(({ fileName }) => fileName))
    const found = saveRefFor(
      eventName,
      { request_id: runId ?? 'pending', index, filename: uploadNames[index - 1] },
      {
        // Without an example the first video is its own.
        referencePath: (attachments.find(({ slot }) => slot === 'reference') ?? own[0])?.sourcePath ?? null,
        targetPaths: own.map(({ sourcePath }) => sourcePath ?? null),
        uploadNames,
        prompt,
      },
    )!
    const ref = withFilm(found, film)
    if (runId) return { ...message, saveRef: ref }
    const [file] = uploadNames
    const byFile = eventName === 'target_analyzed'
    if (!file || (!planText && !byFile)) return message
    const lookups: Partial<SaveRef> = {
      requestId: null,
      ...(planText && { lookupByPlan: { file, planText } }),
      ...(byFile && { lookupByFile: file }),
    }
    return { ...message, saveRef: { ...ref, ...lookups } as SaveRef }
  })
}

/** The runs of plans that were looked up since the page opened. */
const matches = new Map<string, string>()

/** Finds the run of an older step; null when the gateway doesn't know it. */
export async function resolveSaveRef(ref: SaveRef): Promise<SaveRef | null> {
  if (ref.requestId) return ref
  const { lookupByPlan: plan, lookupByFile } = ref
  const { findLatestProRun, matchRunByPlan } = await import('@/making/pro')
  let requestId: string | undefined
  if (plan) {
    const key = `${plan.file}\n${plan.planText}`
    requestId = matches.get(key) ?? (await matchRunByPlan(plan.file, plan.planText))?.request_id
    // The gateway may only have been away.
    if (requestId) matches.set(key, requestId)
  }
  if (!requestId && lookupByFile) requestId = (await findLatestProRun(lookupByFile))?.request_id
  return requestId ? { ...ref, requestId } : null
}
