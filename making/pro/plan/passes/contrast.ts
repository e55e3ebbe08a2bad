import { readableTextActions } from '@/making/pro/contrast'
import { stillFitting } from '../fresh'
import type { Pass } from './types'

export const contrast: Pass = {
  name: 'text contrast',
  async run({ project, input: { onStatus, signal }, report }) {
    signal?.throwIfAborted()
    onStatus?.('Lesbarkeit der Texte wird gemessen…')
    const state = await project.state()
    const { actions, notes } = await readableTextActions({ state, runId: project.runId, signal })
    await project.change((now) => stillFitting(actions, state, now))
    report.push(...notes)
  },
}
