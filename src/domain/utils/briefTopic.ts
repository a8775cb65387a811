/** Whoever knows the topic of a computer reads its notifications and sends others, so only its beginning is told. */
export const briefTopic = (topic: string) => `${topic.slice(0, 6)}…`;
