import { relative } from 'node:path'
import { BaseSequencer, type TestSpecification } from 'vitest/node'
import seconds from './seconds.json' with { type: 'json' }

const known: Partial<Record<string, number>> = seconds

/** The longest files start first, or one of them sets the end; the times kept beside this tell a clean clone, too. */
export class LongestFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]) {
    const lengthOf = ({ project, moduleId }: TestSpecification) =>
      known[relative(this.ctx.config.root, moduleId)] ?? (project.name === 'unit' ? 0 : 1000)
    const sorted = await super.sort(files)
    const projects = [...new Set(sorted.map(({ project }) => project))]
    return projects.flatMap((own) =>
      sorted.filter(({ project }) => project === own).sort((a, b) => lengthOf(b) - lengthOf(a)),
    )
  }
}
