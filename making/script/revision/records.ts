import { isRecord } from '@/common/basics'
import type { ProjectDetails, ProjectDetailsPatch } from '@/common/details'
import { askModelJson, unlessStopped } from '@/making/model'
import {
  detailsPatchFromAnswer,
  detailsUpdateFaults,
  detailsUpdateSystemPrompt,
  detailsUpdateUserPrompt,
} from '../canon/update'
import type { Asking } from '../opinion'
import type { ScriptBrief, Storyboard } from '../records'
import {
  type EpisodeRecord,
  episodeRecordFaults,
  episodeRecordSystemPrompt,
  episodeRecordUserPrompt,
  normalizeEpisodeRecord,
} from '../series/record'

interface Question extends Asking {
  system: string
  user: string
  temperature: number
  maxTokens: number
  faultsOf: (answer: unknown) => string[]
  /** What is missing when there is no answer. */
  label: string
}

/** Asks twice at most, takes the second answer as it is, and does without when there is none. */
const askOrSkip = async ({ faultsOf, label, ...question }: Question): Promise<{ answer: unknown } | null> =>
  askModelJson<{ answer: unknown }>({
    ...question,
    attempts: 2,
    validate: (answer, attempt, attempts) => {
      const errors = faultsOf(answer)
      return errors.length > 0 && attempt < attempts - 1 ? { ok: false, errors } : { ok: true, answer }
    },
  }).catch(unlessStopped(null, `[autovideo] ${label} skipped:`))

interface Finished extends Asking {
  storyboard: Storyboard
}

/** What the next episode has to know of this one. */
export async function askForEpisodeRecord(
  request: Finished & { episodeNo: number | string; open?: readonly string[] },
): Promise<EpisodeRecord | null> {
  const found = await askOrSkip({
    transport: request.transport,
    onRequestId: request.onRequestId,
    system: episodeRecordSystemPrompt(),
    user: episodeRecordUserPrompt(request),
    temperature: 0.3,
    maxTokens: 1536,
    faultsOf: episodeRecordFaults,
    label: 'episode record',
  })
  return found && normalizeEpisodeRecord(found.answer, request.open)
}

interface DetailsQuestion extends Finished {
  details: ProjectDetails
  episodeNo?: number | null
  brief?: Partial<ScriptBrief>
  projectPath?: string
}

export async function askForProjectDetailsUpdate(
  request: DetailsQuestion,
): Promise<ProjectDetailsPatch | null> {
  const { transport, onRequestId, details, storyboard, episodeNo = null, brief = {}, projectPath } = request
  const found = await askOrSkip({
    transport,
    onRequestId,
    system: detailsUpdateSystemPrompt(),
    user: detailsUpdateUserPrompt(details, storyboard, episodeNo, brief),
    temperature: 0.4,
    maxTokens: 6144,
    faultsOf: (answer) => detailsUpdateFaults(answer, storyboard),
    label: 'project details update',
  })
  // An empty answer is none.
  const isFilled = isRecord(found?.answer) && Object.keys(found.answer).length > 0
  return isFilled ? detailsPatchFromAnswer(found!.answer, { episodeNo, projectPath }) : null
}
