// The project that several benchmarks play and scroll through.

/** Runs in the page: cuts a film into equal clips. Without snapping, which would hold the playhead at the cuts. */
export async function makeProject(file, count, seconds, changes) {
  const path = localStorage.getItem('dev_editor_project')
  const { uuid } = await desktopApi.assetAPI.import(path, file, 'copy')
  const each = seconds / count
  const clips = Array.from({ length: count }, (_, i) => ({
    id: `c${i}`,
    type: 'video',
    title: `Clip ${i}`,
    mediaId: uuid,
    start: i * each,
    duration: each,
    inPoint: i * each,
    outPoint: (i + 1) * each,
    ...changes,
  }))
  const tracks = [{ id: 't1', name: 'Main Track', type: 'video', isMainTrack: true, clips }]
  await desktopApi.timelineAPI.save(path, { tracks, projectDuration: seconds, snapping: false })
}
