/** The steps in which the server processes a document. */
const PipelineStageLabels = new Map([
  ["text_extraction", "Извлечение текста"],
  ["OCR", "Распознавание текста (OCR)"],
  ["chunking", "Разбиение на фрагменты"],
  ["context_enrichment", "ИИ-обогащение фрагментов"],
  ["chunk_embedding", "Векторизация фрагментов"],
  ["vector_embedding", "Векторизация"],
  ["vector_index", "Векторный индекс"],
  ["vector_ops_summary", "Операции с векторами"],
  ["chunk_storage", "Сохранение фрагментов"],
  ["entity_extraction", "Извлечение связей для базы ИИ"],
  ["entity_resolution", "Сопоставление связей"],
  ["schema_bootstrap", "Подготовка базы ИИ"],
  ["arcadedb_write", "Запись в базу ИИ"],
  ["phrase_embedding", "Векторизация фраз"],
  ["gav_pagerank", "Расчёт важности страниц"],
  ["tag_sync", "Синхронизация тегов"],
  ["pipeline_complete", "Завершение обработки"],
]);

/** A step that is new on the server keeps its code. */
export const pipelineStageLabel = (code: string) => PipelineStageLabels.get(code) ?? code;
