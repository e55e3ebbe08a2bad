import { runRegistry } from '@/making/runs'

/** Says who does a chat's runs; the work itself loads with the first one. */
export function registerRunners(): void {
  runRegistry.setRunner('standard', async (run) => {
    const [{ runWithTurnUndo }, { runBackgroundStandard }] = await Promise.all([
      import('@/making/chat/turns'),
      import('@/making/chat/standard'),
    ])
    return runWithTurnUndo(run, (args) => runBackgroundStandard(args))
  })
}
