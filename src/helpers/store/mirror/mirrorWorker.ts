/*
 * Answers what the main thread asks, with one mirror kept between questions.
 */
import { answerQuestions } from "#helpers/app/processes/workerThread.ts";
import { mirrorHere } from "./mirrorThread.ts";

answerQuestions(mirrorHere());
