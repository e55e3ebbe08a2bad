import { finishChatRun, startChatRun } from '@/making/chat/records'
import { type Runner, runRegistry } from '@/making/runs'

const ENDED = { done: 'done', error: 'error', cancelled: 'stopped' } as const

/** A chat knows its last film, so that it can go on with it or take it back. */
const makeFilm: Runner = async (run) => {
  const [{ runWithTurnUndo }, { runBackgroundAuto }] = await Promise.all([
    import('@/making/chat/turns'),
    import('@/making/auto'),
  ])
  const { chatId, prompt, projectPath } = run.job
  startChatRun({ chatId, mode: 'auto', prompt, projectPath, stateAtStart: run.ctl.getAgent()?.state() })
  const result = await runWithTurnUndo(run, (args) => runBackgroundAuto(args))
  finishChatRun(chatId, { status: ENDED[result?.outcome ?? 'done'], error: result?.error ?? null })
  return result
}

/** Says who does a chat's runs; the work itself loads with the first one. */
export function registerRunners(): void {
  runRegistry.setRunner('auto', makeFilm)
  runRegistry.setRunner('standard', async (run) => {
    const [{ runWithTurnUndo }, { runBackgroundStandard }] = await Promise.all([
      import('@/making/chat/turns'),
      import('@/making/chat/standard'),
    ])
    return runWithTurnUndo(run, (args) => runBackgroundStandard(args))
  })
}
