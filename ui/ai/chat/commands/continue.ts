import { planRunContinue, type RunContinuePlan } from '@/making/chat/records'
import {
  CONTINUE_INSTRUCTION,
  missingVideo,
  NO_CHECKPOINT,
  NO_CONVERSATION,
  NO_PROJECT,
  PRO_GOES_ON,
  RESUME_NOTICES,
} from './texts'
import type { ChatCommand, CommandEnvironment } from './types'

type PlanFor<Action> = Extract<RunContinuePlan, { action: Action }>

/** All videos must be there: a run never starts with a part of them. */
export async function continuePro({ prompt }: Pick<PlanFor<'pro'>, 'prompt'>, env: CommandEnvironment) {
  const { io, runPro, isThere, lastVideos } = env
  /** Its words stand in the field again, to be sent with the videos. */
  const refuse = (reason: string) => {
    env.returnPrompt?.(prompt)
    io.pushNotice(reason)
  }
  if (!runPro || !isThere) return refuse(RESUME_NOTICES.no_pro)
  const attachments = lastVideos?.() ?? []
  if (attachments.length === 0) return refuse(RESUME_NOTICES.pro_no_clips)
  // A saved style has no video.
  for (const { sourcePath, fileName, saved } of attachments)
    if (sourcePath ? !(await isThere(sourcePath)) : !saved) return refuse(missingVideo(fileName))
  io.pushNotice(PRO_GOES_ON)
  await runPro({ prompt, attachments })
}

async function continueAuto(plan: PlanFor<'auto'>, env: CommandEnvironment, path: string): Promise<void> {
  const { io, runAuto, loadManifest, findUnfinishedManifest, describeResume } = env
  if (!runAuto) return io.pushNotice(RESUME_NOTICES.no_auto)
  const known = plan.runId ? await loadManifest?.(path, plan.runId) : null
  if (known?.phase === 'done') return io.pushNotice(RESUME_NOTICES.finished)
  const left = known ?? (await findUnfinishedManifest?.(path)) ?? null
  // A run that ended before it had anything to keep isn't the one that was given up long before it.
  const isMeant = known || !plan.runId || left?.brief?.prompt?.startsWith(plan.prompt)
  const resume = isMeant ? left : null
  io.pushNotice(resume ? `${(await describeResume?.(resume)) ?? 'Lauf fortsetzen'} …` : NO_CHECKPOINT)
  await runAuto({ prompt: plan.prompt, resume })
}

async function continueStandard(plan: PlanFor<'standard'>, env: CommandEnvironment): Promise<void> {
  const { io, runStandard } = env
  if (!runStandard) return io.pushNotice(RESUME_NOTICES.no_run)
  const { conversation, prompt } = plan
  if (conversation?.length) return runStandard({ instruction: CONTINUE_INSTRUCTION, conversation, prompt })
  io.pushNotice(NO_CONVERSATION)
  await runStandard({ instruction: prompt, prompt })
}

async function continueRun(plan: RunContinuePlan, env: CommandEnvironment): Promise<void> {
  const { io, agent } = env
  if (plan.action === 'notice') return io.pushNotice(RESUME_NOTICES[plan.reason])
  if (plan.action === 'pro') return continuePro(plan, env)
  const path = env.projectPath ?? agent?.path
  if (!path) return io.pushNotice(NO_PROJECT)
  // The project may have been moved since the run began.
  return plan.action === 'auto' ? continueAuto(plan, env, path) : continueStandard(plan, env)
}

/**
 * "/continue": what was stopped last; a film from long before that only after a question, and one whose price was refused
 * once nothing else is left, at its price.
 */
export async function continueLastRun(
  env: CommandEnvironment,
  { wantsRefused = false, isAfterTalk = false }: Pick<ChatCommand, 'wantsRefused' | 'isAfterTalk'> = {},
): Promise<void> {
  const record = env.getLastRun(env.chatId) ?? env.inferRun()
  const isEdit = record?.mode === 'standard' && !record.autoRunId
  // It goes on itself, whatever film was begun before it.
  if (isEdit && !record.isDeclined && !['done', 'running'].includes(record.status))
    return continueRun({ action: 'standard', ...record }, env)
  const plan = planRunContinue(record)
  const path = env.projectPath ?? env.agent?.path
  const filmId =
    plan.action === 'auto' && (record?.isDeclined || record?.mode === 'standard') ? plan.runId : null
  const film = (filmId && path && (await env.loadManifest?.(path, filmId))) || null
  const isRefused = film?.isDeclined === true
  const isOver =
    isRefused || film?.phase === 'done' || (plan.action === 'notice' && plan.reason !== 'still_running')
  const isBeforeEdit = filmId !== null && isEdit && !isAfterTalk
  if (!isOver && !isBeforeEdit) return continueRun(plan, env)
  const left = isOver ? null : film
  const older =
    left ?? (path && !(isRefused && wantsRefused) ? await env.findUnfinishedManifest?.(path) : null)
  const next = older?.runId ? older : isRefused ? film : null
  if (next)
    return env.runAuto?.({
      prompt: next.brief?.prompt ?? '',
      resume: next,
      needsYes: !isRefused && !next.isDeclined,
    })
  return continueRun(isBeforeEdit ? { action: 'notice', reason: 'finished' } : plan, env)
}

/** "/retry": the last request once more; long runs keep what they have finished. */
export async function retryLastRun(env: CommandEnvironment): Promise<void> {
  const { io, runStandard } = env
  const record = env.getLastRun(env.chatId) ?? env.inferRun()
  if (!record) return io.pushNotice(RESUME_NOTICES.no_run)
  if (record.status === 'running') return io.pushNotice(RESUME_NOTICES.still_running)
  if (record.mode !== 'standard' || record.autoRunId) {
    const pendingAuto = record.pendingAuto?.autoRunId === record.autoRunId ? record.pendingAuto : null
    return continueRun(planRunContinue({ ...record, pendingAuto, status: 'stopped' }), env)
  }
  if (!runStandard) return io.pushNotice(RESUME_NOTICES.no_run)
  const { prompt } = record
  // An empty one: without any, the run would go on from what was said in the last try.
  await runStandard({ instruction: prompt, prompt, conversation: [] })
}
