import { type ComponentType, lazy } from 'react'

/** Shown at once after it was fetched; where that failed, it is fetched again. */
export function lazyPart<Props extends object>(load: () => Promise<ComponentType<Props>>) {
  const anew = (): ComponentType<Props> =>
    lazy(async () => {
      try {
        return { default: await load() }
      } catch (error) {
        Part = anew()
        throw error
      }
    })
  let Part = anew()
  return (props: Props) => <Part {...props} />
}
