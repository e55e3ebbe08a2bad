import { textIn } from '@/common/basics'
import { type RunTool, refuse } from '@/making/agent'
import type { ProAttachments, requestNewProjectRun } from '../../handoff'

const NO_FOOTAGE =
  'this chat has no reference + target video yet — tell the user to attach both to their next message'
const NO_ANALYSIS =
  'there is no finished analysis of these videos yet — tell the user to send them once with a request; nothing was started'

const NOT_WANTED =
  'the user was asked and does not want a new cut: nothing was started; do what they asked here, or ask them'

export interface CutStart {
  /** As the user wrote it. */
  request: string
  /** Whether the user wants it: asked first, unless the request says so. */
  isAgreed(): Promise<boolean>
  startInNewProject: typeof requestNewProjectRun
}

/** Has videos cut in a project of their own. */
export async function startCut(
  { request, isAgreed, startInNewProject }: CutStart,
  input: Record<string, unknown>,
  clips: Parameters<typeof requestNewProjectRun>[0]['clips'],
) {
  const prompt = request.trim() || textIn(input.prompt) || refuse('prompt is required')
  if (!(await isAgreed())) refuse(NOT_WANTED)
  const name = textIn(input.name).slice(0, 80)
  const answer = await startInNewProject({ prompt, name, clips })
  if (!answer.ok) refuse(answer.error || 'the new project could not be created')
  return {
    project: answer.projectName || name || null,
    chat: answer.chatId ?? null,
    note: 'The new project and its chat are open and the run is going there. Do not call any more tools; tell the user in German.',
  }
}

interface Surroundings extends CutStart {
  /** The videos of this chat, or of an earlier one. */
  footage: ProAttachments | null
  reminder?: string
  isThere(path: string): Promise<boolean>
  /** The run whose analysis is taken over; null when there is none, undefined when none is needed. */
  finishedRun(footage: ProAttachments): Promise<string | null | undefined>
}

/** Cuts the videos of a chat anew, in a project of their own. */
export const recutTool = (surroundings: Surroundings): RunTool => ({
  name: 'recut_in_new_project',
  description: [
    'Re-cut the footage the user ALREADY gave this chat (their target video, cut in the style of their reference',
    'video) in a NEW project with its own new chat. Use it when the user wants their existing video edited, re-cut,',
    'shortened, made funny or out of context, or made into a new version, above all when they ask for a new project',
    'or a new chat with the same video. Never use generate_video for that: generate_video makes new AI footage. Pass',
    "the user's request as `prompt` in their own words. It does not change the open project. Call it once per user",
    'request (a re-cut done for an earlier request does not count). Only after it returns {ok:true} tell the user, in',
    'German, that the new project was created and the re-cut runs there.',
  ].join(' '),
  input: {
    prompt: {
      type: 'string',
      description:
        "What the re-cut should do, in the user's own words and language (everything except the request for a new project/chat).",
    },
    name: {
      type: 'string',
      description: 'A short name for the new project, if the user gave one or one is obvious.',
    },
  },
  required: ['prompt'],
  touchesLiveTimeline: false,
  endsRequest: true,
  reminder: surroundings.reminder,
  async run(_, input) {
    const { footage, isThere, finishedRun } = surroundings
    if (!footage) return refuse(NO_FOOTAGE)
    const gone: string[] = []
    for (const { fileName, sourcePath } of [footage.reference, ...footage.targets])
      if (sourcePath && !(await isThere(sourcePath))) gone.push(fileName)
    if (gone.length > 0)
      refuse(`these videos are no longer on disk: ${gone.join(', ')} — tell the user to attach them again`)
    const parentRequestId = await finishedRun(footage)
    if (parentRequestId === null) refuse(NO_ANALYSIS)
    return {
      ...(await startCut(surroundings, input, { ...footage, parentRequestId })),
      ...(footage.fromChat && { videosFrom: `the videos of the earlier chat „${footage.fromChat.title}“` }),
    }
  },
})
