interface CheckEntry<Context, Finding> {
  /** Only then does it apply. */
  when?: (context: Context) => unknown
  find: (context: Context) => Finding | null | undefined
  /** For the model: what is wrong, and what to write instead. */
  text: (finding: Finding, context: Context) => string
}

interface ListEntry<Context, Finding> extends Pick<CheckEntry<Context, Finding>, 'when' | 'text'> {
  findAll: (context: Context) => readonly Finding[]
}

export type Check<Context> = (context: Context) => string[]

/** One rule: when it applies, what breaks it, and how that is said. */
export const check = <Context, Finding>({ find, ...entry }: CheckEntry<Context, Finding>): Check<Context> =>
  checkEach({
    ...entry,
    findAll: (context) => {
      const finding = find(context)
      return finding === null || finding === undefined ? [] : [finding]
    },
  })

/** A rule that several things can break, each with a fault of its own. */
export const checkEach =
  <Context, Finding>({ when, findAll, text }: ListEntry<Context, Finding>): Check<Context> =>
  (context) =>
    when && !when(context) ? [] : findAll(context).map((finding) => text(finding, context))

export const allFaults = <Context>(checks: readonly Check<Context>[], context: Context): string[] =>
  checks.flatMap((run) => run(context))

/** The faults of the first rule that is broken: a model mends one thing at a time better than ten. */
export function firstFaults<Context>(checks: readonly Check<Context>[], context: Context): string[] {
  for (const run of checks) {
    const faults = run(context)
    if (faults.length > 0) return faults
  }
  return []
}
