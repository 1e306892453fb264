/** A question with an attached picture begins with this. */
export const pictureMarker = '![用户上传图片]('

/** Puts the picture in front of the text. `ratio` is its size, as in "|640x480|". */
export const picturePrompt = (url: string, ratio: string | null, text: string): string =>
  `${pictureMarker}${url} "${ratio ?? ''}")\n\n${text}`
