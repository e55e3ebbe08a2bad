import { excerptReport, makeExcerpts } from '@/making/excerpts'
import { stillFitting } from '../fresh'
import type { Pass } from './types'

export const excerpts: Pass = {
  name: 'excerpts',
  onFailure: (reason, { report }) => void report.push(`Kurze Arbeitsdateien: ${reason}`),
  async run({ project, input: { onStatus, signal }, report }) {
    signal?.throwIfAborted()
    const before = await project.state()
    const { projectPath } = project
    const { actions, done, failed } = await makeExcerpts(before, { projectPath, onStatus, signal })
    await project.change('Kurze Arbeitsdateien', (now) => stillFitting(actions, before, now))
    report.push(
      ...excerptReport(done),
      ...failed.map(({ name, error }) => `Kurze Arbeitsdatei für ${name} fehlgeschlagen: ${error}`),
    )
  },
}
