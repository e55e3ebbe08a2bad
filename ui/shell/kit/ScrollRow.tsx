import type { ComponentProps } from 'react'
import { cx } from './classes'

/** A row that may be wider than its place: the wheel moves it, and it fades where more follows. */
export const ScrollRow = ({ className, ...rest }: ComponentProps<'div'>) => (
  <div
    {...rest}
    className={cx('scroll-row flex min-w-0 flex-1', className)}
    onWheel={({ currentTarget, deltaX, deltaY }) => {
      if (Math.abs(deltaY) > Math.abs(deltaX)) currentTarget.scrollLeft += deltaY
    }}
  />
)
