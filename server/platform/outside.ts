/** Bytes, several times the longest answer of any service that we use. */
const longestAnswer = 16 * 1024 * 1024

/** Like `fetch`, for outside services, whose answers may be endless: one that is too long fails while it is read. */
export async function fetchOutside(...request: Parameters<typeof fetch>): Promise<Response> {
  const answer = await fetch(...request)
  let length = 0
  const bounded = new TransformStream<Uint8Array, Uint8Array>({
    transform(bytes, reader) {
      length += bytes.length
      if (length > longestAnswer) reader.error(new Error('The answer is too long'))
      else reader.enqueue(bytes)
    },
  })
  return new Response(answer.body?.pipeThrough(bounded), answer)
}
