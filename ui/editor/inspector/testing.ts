type Original = () => Promise<object>

/** Sections that are drawn once, without a page, read their stores once. */
export const readOnce = async (original: Original) => ({
  ...(await original()),
  useStoreSelector: (store: { get(): unknown }, choose: (state: unknown) => unknown) => choose(store.get()),
  useKept: (_: string, first: unknown) => [first, () => {}],
})

export const standingAt = async (time: number, original: Original) => ({
  ...(await original()),
  usePlayheadTime: () => time,
})
