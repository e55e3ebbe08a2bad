import { runRegistry } from '@/ui/ai/runs'

/** Says who does a chat's runs; the work itself loads with the first one. */
export function registerRunners(): void {
  runRegistry.setRunner('standard', async (run) => {
    const [{ runWithTurnUndo }, { runBackgroundStandard }] = await Promise.all([
      import('../turns'),
      import('../standard'),
    ])
    return runWithTurnUndo(run, (args) => runBackgroundStandard(args))
  })
}
