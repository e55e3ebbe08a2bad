import { neededMedia } from '@/common/project'
import { type RunTool, refuse } from '@/making/agent'
import type { AutoBrief } from '@/making/auto'
import { gatewayBaseUrl } from '@/making/backends'
import { chatTypeFor, loadChatList, loadChatMessages } from '@/making/chat/storage'
import { findLatestProRun } from '@/making/pro'
import type { RunnerArguments } from '@/making/runs'
import type { FollowedProject } from '@/making/world/projects'
import { proAttachmentsFromChats, type requestNewProjectRun } from '../../handoff'
import type { ChatMessage } from '../../messages'
import { pipelineForChatType } from '../../modes'
import { lastRequest } from '../../notes'
import { isNewFilm } from '../../reading'
import { getChatRun, patchChatRun, pendingAutoOf } from '../../records'
import type { Footage } from '../context'
import { orderSince, stillChosen } from './changedOrder'
import { generateVideoTool } from './generate'
import { orderChanges } from './orderFields'
import { recutTool } from './recut'
import { reworkTool } from './rework'
import type { Wish } from './wish'

/** Texts below each other; none that another one has in it. */
const joined = (texts: readonly string[]) =>
  texts
    .filter(
      (text, at) =>
        !texts.some((other, index) => index !== at && other.includes(text) && (other !== text || index < at)),
    )
    .join('\n')

/** Whether nothing else was asked for since a film was ordered or its order was changed. */
function isLastWish(film: string, messages: readonly ChatMessage[]): boolean {
  const earlier = messages.slice(
    0,
    messages.findLastIndex(({ role }) => role === 'user'),
  )
  const asked = lastRequest(
    earlier.filter((message) => message.role === 'user' && message.reading?.want !== 'talk'),
  )
  return !asked || film.includes(asked.text.trim())
}

interface Surroundings {
  wish: Wish
  /** The request came with videos of its own: they are cut here. */
  bringsVideos: boolean
  footage: Footage | null
  startInNewProject: typeof requestNewProjectRun
}

/** The run whose analysis of these videos is done; undefined where no gateway is set up, which needs one. */
async function finishedRun({ parentRequestId, targets }: Footage): Promise<string | null | undefined> {
  if (!gatewayBaseUrl()) return undefined
  return parentRequestId ?? (await findLatestProRun(targets[0]?.fileName))?.request_id ?? null
}

/** Tools that have films made: from words, from the user's videos, and one clip again. */
export async function filmTools(
  { job, io, ctl }: RunnerArguments,
  project: FollowedProject,
  { wish, bringsVideos, footage, startInNewProject }: Surroundings,
): Promise<RunTool[]> {
  const { chatId, prompt } = job
  const auto = await import('@/making/auto')
  const fs = auto.createDefaultFs()
  const place = { projectPath: project.path, io, ctl }
  const shots = await auto.shotsByMedium(fs, project.path)
  const isEmpty = neededMedia(project.state()).every(({ type }) => type === 'audio')
  const stopped = pendingAutoOf(getChatRun(chatId))
  const left = stopped && (await auto.loadManifest(fs, project.path, stopped.autoRunId))
  const isLast = isEmpty || (left !== null && isLastWish(stopped!.prompt, loadChatMessages(chatId)))

  const recut = () =>
    recutTool({
      request: prompt,
      footage: footage ?? proAttachmentsFromChats(loadChatList(), loadChatMessages, { skip: chatId }),
      reminder: wish.reminder(
        ['cut'],
        "If this asks for a new cut of the user's videos, call recut_in_new_project with the request as `prompt`.",
      ),
      isAgreed: wish.wantsCut,
      isThere: async (path) => (await globalThis.desktopApi?.fs.exists(path))?.exists === true,
      finishedRun,
      startInNewProject,
    })

  return [
    ...(bringsVideos ? [] : [recut()]),
    generateVideoTool({
      reminder: wish.reminder(
        ['film', 'series', 'episode', 'reorder'],
        'If this asks for a whole film, or changes the order of one, call generate_video with the WHOLE order as `prompt`.',
      ),
      async runAuto({ prompt: about, asked }) {
        // The film goes into the project as it stands on the disk.
        await project.commit()
        const reading = await wish.read()
        const isNew = isNewFilm(reading)
        // Who changes the order of a film that was stopped or declined wants the rest of it as it was.
        const unmade = left && !isNew && (isLast || reading?.want === 'reorder') ? left : null
        const changed = unmade && auto.answeredOrder(unmade)
        const chatType = chatTypeFor(chatId)
        const state = project.state()
        // The user's own words come first: a model may have put them into its language. What the first request of a
        // changed order said stands in that, and the model says it again.
        const request = changed ? prompt : `${prompt}\n${about}`
        const form = auto.takeOrder(prompt)
        const wantsVoice = reading?.voice
        const last = changed ? orderSince(changed, form, prompt, wantsVoice) : auto.inShapeOf(state, form)
        const order = await auto.orderFor(request, last, state, reading, project.path)
        const changes = orderChanges(asked, order)
        const brief = {
          ...auto.spokenAfter(order, { ...order, ...changes }),
          chosen: {
            fields: [
              ...(changed ? stillChosen(changed, prompt) : []),
              ...(order.chosen?.fields ?? []),
              ...(Object.keys(changes) as (keyof AutoBrief)[]),
            ],
          },
          ...(auto.settledShape(state).ratioId && { ratioId: order.ratioId }),
          pipeline: pipelineForChatType(chatType),
          crafting: chatType === 'crafting',
          // Beside clips, a change may mean those.
          needsYes: !isNew && !(isEmpty && reading?.want === 'reorder'),
          ...(unmade && {
            replaces: [unmade.runId, ...(unmade.brief.replaces ?? [])],
            ...(wantsVoice && {
              unwantedVoices: [
                ...(unmade.brief.unwantedVoices ?? []),
                ...(unmade.voices?.narrator ? [unmade.voices.narrator.voiceId] : []),
              ],
            }),
          }),
        }
        // Models shorten what they pass on: a price, a name, a closing sentence.
        const own = changed
          ? [changed.prompt, `Änderung: ${prompt}`]
          : isNew || reading === null
            ? [prompt]
            : []
        const film = { prompt: joined([...own, about]), projectPath: project.path }
        const earlier = getChatRun(chatId)?.pendingAuto ?? null
        const child = ctl.startChild({
          prompt: film.prompt,
          brief,
          // "Weiter" and further changes mean this one from now on.
          onRunId: (autoRunId) =>
            void patchChatRun(chatId, { autoRunId, pendingAuto: { ...film, autoRunId } }),
        })
        const outcome = (await child?.finished) ?? refuse('Der Auto-Lauf konnte nicht starten.')
        if (outcome.declined) patchChatRun(chatId, { isDeclined: true })
        if (outcome.outcome === 'done') patchChatRun(chatId, { pendingAuto: unmade ? null : earlier })
        await project.reload(outcome)
        return outcome
      },
    }),
    ...(shots.size > 0
      ? [
          reworkTool({
            wish,
            shots,
            swap: auto.swapClips,
            reword: auto.rewordCaptions,
            runRework: ({ manifest, shotId }, note, needsYes, isThere) =>
              auto.runRework({ ...place, manifest, shotId, note, needsYes, isThere }),
          }),
        ]
      : []),
  ]
}
