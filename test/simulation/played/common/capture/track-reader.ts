/** An empty picture each second. */
export const trackStream = (track: MediaStreamTrack) =>
  new ReadableStream({
    async pull(controller) {
      await new Promise(resolve => setTimeout(resolve, 1000))
      const frame = { visibleRect: { width: 1, height: 1 }, copyTo: async () => {}, close() {} }
      // The track is checked after the wait, so one that ends meanwhile closes the stream without
      // another frame.
      if (track.readyState === 'ended') controller.close()
      else controller.enqueue(frame)
    },
  })
