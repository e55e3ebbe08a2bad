import { type ComponentType, lazy } from 'react'

/** Shown at once after it was fetched; where that failed, it is fetched again when it is next shown. */
export function lazyPart<Props extends object>(load: () => Promise<ComponentType<Props>>) {
  const anew = (): ComponentType<Props> =>
    lazy(async () => ({
      default: await load().catch((error) => () => {
        // At once, it would be fetched over and over, and nobody be told.
        setTimeout(() => {
          Part = anew()
        })
        throw error
      }),
    }))
  let Part = anew()
  return (props: Props) => <Part {...props} />
}
