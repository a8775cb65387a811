/** The answer, or an error with the message when it takes longer. What was asked goes on. */
export async function within<Answer>(limitMs: number, answer: Promise<Answer>, message: string) {
  const { promise: limit, reject } = Promise.withResolvers<never>();
  const timer = setTimeout(() => reject(new Error(message)), limitMs).unref();
  try {
    return await Promise.race([answer, limit]);
  } finally {
    clearTimeout(timer);
  }
}
