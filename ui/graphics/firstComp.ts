let wanted: string | null = null

/** The composition that the next graphic begins with when it is opened, in place of the one that was open last. */
export const firstComp = {
  set(compId: string) {
    wanted = compId
  },
  take(): string | null {
    const compId = wanted
    wanted = null
    return compId
  },
}
