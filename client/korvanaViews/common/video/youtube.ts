// The greedy start finds the last marker of the link.
const VIDEO_ID = /^.*(?:youtu.be\/|v\/|\/u\/\w\/|embed\/|watch\?)\??v?=?([^#&?]*)/

/** The id of the video that a link of YouTube leads to, or false. */
export function youtube_parser(link: string | null | undefined): string | false {
  const id = VIDEO_ID.exec(link ?? '')?.[1]
  return id?.length === 11 ? id : false
}
