import { type ComponentProps, useEffect, useState } from 'react'
import { animationFrames, nextAnimationFrame } from '../frames/presented'
import { usePreviewScope } from '../panel/previewScope'
import { VideoElement } from './VideoElement'

/** A clip's video; when it gets another file, such as a light copy, the old picture stays until the new one is there. */
export function ReplacedVideo(props: Omit<ComponentProps<typeof VideoElement>, 'isReplaced'>) {
  const { elements } = usePreviewScope()
  const { address } = props
  const { layerKey } = props.clip
  const [shown, setShown] = useState(address)
  useEffect(() => {
    if (shown === address) return
    let isOver = false
    const wait = async () => {
      while (!isOver) {
        const video = elements.videoElements.get(layerKey)
        if (video && !video.seeking && video.readyState >= HTMLMediaElement.HAVE_CURRENT_DATA) break
        await nextAnimationFrame()
      }
      // An element's picture reaches the screen a little after it says so.
      await animationFrames(3)
      if (!isOver) setShown(address)
    }
    void wait()
    return () => {
      isOver = true
    }
  }, [shown, address, elements, layerKey])
  return [...new Set([shown, address])].map((file) => (
    <VideoElement key={file} {...props} address={file} isReplaced={file !== address} />
  ))
}
