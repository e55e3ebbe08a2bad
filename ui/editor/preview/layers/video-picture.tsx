import { useState } from 'react'
import { playsReversedCopy } from '../media/address'
import { usePreviewScope } from '../panel/preview-scope'
import { DecodedVideo } from './decoded-video'
import { type PictureProps, VideoElement } from './video-element'

/**
 * The one place that decides how a clip's video is drawn. Both ways are boxes of the same size and style, so that
 * the film looks like the preview.
 */
export function VideoPicture(props: PictureProps) {
  const { exportMode } = usePreviewScope()
  const [undecodable, setUndecodable] = useState('')
  const { clip, address } = props
  return exportMode && undecodable !== address ? (
    <DecodedVideo {...props} key={address} onUndecodable={() => setUndecodable(address)} />
  ) : (
    <VideoElement {...props} key={playsReversedCopy(clip) ? 'reversed' : 'normal'} />
  )
}
