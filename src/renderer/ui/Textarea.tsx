/*
 * Passes the native textarea attributes through and puts the caller's class after the shared field
 * look.
 */
import "./field.css";
import type { ComponentPropsWithRef } from "react";
import { classes } from "./classes.ts";

export function Textarea({ className, ...rest }: ComponentPropsWithRef<"textarea">) {
	return <textarea {...rest} className={classes("input disabled:pointer-events-none", className)} />;
}
