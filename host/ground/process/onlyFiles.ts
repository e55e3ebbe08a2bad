import { basename } from 'node:path'

/** What films, sounds, pictures and subtitles come in. All other formats name files to be read, or devices. */
export const FILE_FORMATS = `
  mov matroska avi flv live_flv kux ogg asf asf_o rm mxf gxf wtv mpegts mpeg mpegvideo dv nut nuv ivf obu av1 apng gif
  h261 h263 h264 hevc vvc m4v vc1 vc1test cavsvideo dirac dnxhd mjpeg mjpeg_2000 yuv4mpegpipe swf r3d pva viv bink smk cine
  mp3 aac ac3 eac3 ac4 dts dtshd truehd mlp loas latm wav w64 aiff au caf voc ircam flac ape wv tta tak shn mpc mpc8
  amr amrnb amrwb gsm qcp iff dsf oma spdif
  image2 ico bmp_pipe dds_pipe dpx_pipe exr_pipe gif_pipe hdr_pipe j2k_pipe jpeg_pipe jpegls_pipe jpegxl_pipe
  jpegxl_anim pam_pipe pbm_pipe pcx_pipe pfm_pipe pgm_pipe pgmyuv_pipe photocd_pipe png_pipe ppm_pipe psd_pipe
  qoi_pipe sgi_pipe sunrast_pipe svg_pipe tiff_pipe webp_pipe xbm_pipe xpm_pipe xwd_pipe
  ass srt webvtt ffmetadata
`
  .trim()
  .replace(/\s+/g, ',')

const READS = ['-protocol_whitelist', 'file,pipe,fd,crypto,data']

/**
 * A project may come from elsewhere: FFmpeg would call any address that it names in the place of a file, and wait for
 * whatever a text names that pretends to be a film. Whoever says which format they read means that one.
 */
const reading = (options: readonly string[]) =>
  options.includes('-f') ? READS : [...READS, '-format_whitelist', FILE_FORMATS]

export function onlyFiles(program: string, args: readonly string[]): readonly string[] {
  const name = basename(program).toLowerCase()
  if (name.startsWith('ffprobe')) return [...reading(args), ...args]
  if (!name.startsWith('ffmpeg')) return args
  return args.flatMap((arg, i) =>
    arg === '-i' ? [...reading(args.slice(args.lastIndexOf('-i', i - 1) + 1, i)), arg] : [arg],
  )
}
