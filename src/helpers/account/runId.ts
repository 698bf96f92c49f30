import { randomUUID } from "node:crypto";

/** Names this run of the application in requests to the maker's cloud. */
export const RUN_ID: string = randomUUID();
